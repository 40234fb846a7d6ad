/*
 * Describes the channels for signing in and out, for requests to the organisation's server, for
 * admin work and for connectors. Many rows just pass the call to `serverLink` or to its session,
 * which is fetched at each call and not kept. Others add to it: signing out also takes the seated
 * account apart, presets are read into shape on the way back, and some admin operations tell the
 * seated account that its skills have changed.
 */
import { isJsonObject } from '../../contract/json-object.ts';
import { readPresets } from '../../contract/presets.ts';
import type { AdminOperation } from '../../shared/admin-operations.ts';
import { recentServers } from '../../shared/server-address.ts';
import { type AdminRequest, isBridgeOperation } from '../../shared/server-requests.ts';
import { dropConnection, keyInput, startConnection, submitKey } from '../server/connector-sign-in.ts';
import type { GroupRows } from './request-row.ts';

/** The sign-in, and what the page asks of the organisation's server itself. */
export const serverRows: GroupRows<'auth' | 'api' | 'admin' | 'connector'> = {
  authLogin: { answer: ({ serverLink }, credentials) => serverLink.login(credentials) },
  authSignInScreen: { answer: ({ serverLink }) => serverLink.signInScreen() },
  authSignInWithBrowser: { answer: ({ serverLink }) => serverLink.signInWithBrowser() },
  authCancelBrowserSignIn: { answer: ({ serverLink }) => serverLink.cancelBrowserSignIn() },
  authLogout: {
    async answer({ serverLink, seating }) {
      // Started but not awaited yet, so leaving begins before the logout and then goes on beside
      // it.
      const left = seating.leave();
      try {
        return await serverLink.session().logout();
      } finally {
        // Reached also when the logout fails, so the request is not over before the account is
        // left; the logout's error then goes on to the page. Should leaving itself fail, that
        // error takes the place of the logout's outcome.
        await left;
      }
    },
  },
  authNotedEmail: { answer: ({ settings }) => settings.read().signInEmail ?? '' },
  authState: { answer: ({ serverLink }) => serverLink.session().state() },
  authSetServerAddress: { answer: ({ serverLink }, address: unknown) => serverLink.switchTo(String(address)) },
  authCheckServer: { answer: ({ serverLink }) => serverLink.check() },
  authRecentServers: {
    answer: ({ serverLink, settings }) =>
      recentServers(settings.read().recentServers ?? [], serverLink.session().address().origin),
  },

  apiRequest: {
    async answer({ serverLink }, name: unknown) {
      // A name that doesn't pass, such as 'models', never reaches the session.
      if (!isBridgeOperation(name)) throw new Error('Rejected an operation the renderer may not call');
      const reply = await serverLink.session().request(name);
      // The page has no schemas that could check them.
      const hasPresets = name === 'presets' && reply.outcome === 'response' && reply.status === 200;
      // Only the body is replaced, and only for a presets answer with status 200; a 404 or an
      // unreachable server goes back as it came.
      return hasPresets ? { ...reply, body: { presets: readPresets(reply.body) } } : reply;
    },
  },
  adminRequest: {
    async answer({ serverLink, accounts }, request: unknown) {
      if (!namesOperation(request)) throw new Error('Rejected an admin request without an operation');
      // Picked one by one, so other members of the page's object go no further. Absent params
      // become an empty object; null stays null.
      const { operation, params = {}, query, body, bytes } = request;
      const reply = await serverLink.session().admin({ operation, params, query, body, bytes });
      // Without an answer it may have been done.
      const mayBeDone = reply.outcome === 'response' ? reply.status < 400 : reply.outcome === 'unreachable';
      // Status 204 counts as done and 404 does not. With no account seated there is nobody to
      // tell, and the reply goes back in either case.
      if (mayBeDone && TAKES_SKILLS.has(operation)) accounts.current()?.account.skillsChangedHere();
      return reply;
    },
  },
  adminSavePreset: { answer: ({ fileDialogs }, request) => fileDialogs.savePreset(request) },

  // Connections belong to the session, so they need no seated account.
  connectorConnect: {
    answer({ desktop, serverLink }, id) {
      // The arrow function calls `openAddress` on the opener itself, so the method keeps its
      // `this` when handed over.
      const open = (address: string) => desktop.opener.openAddress(address);
      return startConnection({ session: serverLink.session(), open }, textOf(id));
    },
  },
  connectorDisconnect: { answer: ({ serverLink }, id) => dropConnection(serverLink.session(), textOf(id)) },
  connectorSubmitKey: { answer: ({ serverLink }, keys) => submitKey(serverLink.session(), keyInput(keys)) },
};

/** What can take skills away from the person who asks for it. */
const TAKES_SKILLS: ReadonlySet<string> = new Set<AdminOperation>([
  'skillUpdate',
  'skillDelete',
  'skillMove',
  'skillGrantDelete',
  'skillFolderMove',
  'skillFolderDeleteWithSkills',
]);

/** The rest is looked at where the operation is made into an address. */
function namesOperation(request: unknown): request is AdminRequest {
  // Proves the operation to be a text and no more; the other members are still whatever the page
  // sent.
  return isJsonObject(request) && typeof request.operation === 'string';
}

/**
 * Anything that is no text becomes the empty text, so the connector calls get a string without a
 * throw here.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
