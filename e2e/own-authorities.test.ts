/*
 * Checks how the program treats secure servers, depending on whether something on the computer
 * vouches for their certificates. Three servers and one program are started for the whole file:
 * the program gets the first certificate through SSL_CERT_FILE and the second through
 * NODE_EXTRA_CA_CERTS, while the third is given to nobody. Both tests share this one window, and
 * the second goes on from where the first has left it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { docx } from '../stand-ins/box/documents/test-docx.ts';
import { dropFile } from './drop-file.ts';
import { launchApp, type RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

let servers: Readonly<Record<'ofSystem' | 'ofVariable' | 'ofNobody', OwnServer>>;
let app: RunningApp;

beforeAll(async () => {
  // The numbers merely make three starts. Since a start makes a data folder of its own, the three
  // certificate files differ.
  const [ofSystem, ofVariable, ofNobody] = await Promise.all([1, 2, 3].map(() => startOwnServer({ secure: true })));
  servers = { ofSystem: ofSystem!, ofVariable: ofVariable!, ofNobody: ofNobody! };
  const env = {
    SSL_CERT_FILE: servers.ofSystem.certificateFile,
    NODE_EXTRA_CA_CERTS: servers.ofVariable.certificateFile,
  };
  app = await launchApp({ env });
});

afterAll(async () => {
  await app.quit();
  await Promise.all(Object.values(servers).map((server) => server.dispose()));
});

const connectTo = async ({ box }: OwnServer) => {
  const { page } = app;
  await page.locator('footer').getByRole('button').click();
  await page.getByLabel('Другой сервер').fill(box.origin);
  await page.keyboard.press('Enter');
  // The host includes the port, so waiting for it keeps a later check from meeting the server
  // chosen before.
  await page.getByRole('button', { name: new URL(box.origin).host }).waitFor();
};
const answers = () => app.page.getByRole('img', { name: 'отвечает', exact: true }).waitFor();

test('a server whose certificate nobody vouches for is told from one that is silent', async () => {
  const { ofNobody } = servers;
  await connectTo(ofNobody);
  const alert = app.page.getByRole('alert');
  await alert.filter({ hasText: 'Компьютер не доверяет сертификату' }).waitFor();
  await app.signIn(ofNobody.accounts[0]);
  await alert.filter({ hasText: 'Сертификат сервера не прошёл проверку' }).waitFor();
  expect(app.log()).toContain(`The certificate of ${ofNobody.box.origin} is refused: untrusted`);
  // A dot matches no line break, so the cause and the failed sign-in must stand in one line of the
  // log, in this order.
  expect(app.log()).toMatch(/self-signed certificate.*Sign-in failed \(certificate_refused\)/);
});

test('whom the system or the variable vouches for is worked with as any other server', async () => {
  const { ofSystem, ofVariable } = servers;
  await connectTo(ofVariable);
  await answers();
  await connectTo(ofSystem);
  await answers();
  await app.signIn(ofSystem.accounts[0]);
  await app.field.fill('Какой срок поставки?');
  await dropFile(app, 'Договор.docx', docx(['Срок поставки: 14 дней']));
  await app.page.keyboard.press('Enter');
  await app.page.getByRole('article', { name: 'Ассистент' }).getByText('Хороший вопрос').waitFor();
  expect(JSON.stringify(ofSystem.box.modelRequests())).toContain('Срок поставки: 14 дней');
});
