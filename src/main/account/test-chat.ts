/*
 * Opens a session on an account and returns the functions with which a test drives it. Prompts and
 * replies go to the account's chat directly, while what the engine does in return is read by
 * polling the account's growing list of events. A test therefore sends first, then takes and
 * answers each permission request in turn, and asks for the answer last.
 */
import { expect, vi } from 'vitest';
import type { JsonObject } from '../../contract/json-object.ts';
import type { PermissionReply } from '../../shared/permission-reply.ts';
import type { PromptRequest } from '../../shared/prompt-request.ts';
import type { TestAccount } from './test-account.ts';

export const PATIENCE = { timeout: 15_000, interval: 10 };

/** A chat with the practice model, which does what it is told. */
export async function openTestChat(account: TestAccount, modelID = 'practice', temporary = false) {
  const { block, events } = account;
  await block.chat.ensureEngine();
  const created = await block.chat.createSession(null, temporary);
  if (!created.ok) throw new Error(created.reason);
  const { id: sessionID, directory } = created.value;

  const seen = (type: string) => events.filter((event) => event.type === type && event.sessionID === sessionID);
  let asksAnswered = 0;
  // `more` is spread last, so a test can replace any default, even the session or the parts.
  const prompt = (text: string, more: Partial<PromptRequest> = {}) =>
    block.chat.prompt({
      ...{ sessionID, directory, modelID, workingDirectory: null, busyElsewhere: false },
      parts: [{ type: 'text', text }],
      ...more,
    });
  // Joins the text parts of the last message alone; a chat without messages gives an empty string.
  const lastAnswer = async () => {
    const loaded = await block.chat.loadMessages({ sessionID, directory });
    if (!loaded.ok) throw new Error(loaded.reason);
    const texts = (loaded.value.at(-1)?.parts ?? []).filter(({ type }) => type === 'text');
    return texts.map(({ text }) => text).join('');
  };
  return {
    sessionID,
    directory,
    /** As the window does it. */
    prompt,
    async send(text: string) {
      expect(await prompt(text)).toEqual({ ok: true, value: null });
    },
    /** The next request for a permission, from this chat or what it has begun. */
    async asked(): Promise<JsonObject> {
      // The number of replies is the index of the next request: after one reply it waits for a
      // second request and returns that one. Asked twice without a reply between, it gives the
      // same request again.
      const asks = () => events.filter(({ type }) => type === 'permission.asked');
      await vi.waitFor(() => expect(asks().length).toBeGreaterThan(asksAnswered), PATIENCE);
      return { ...asks()[asksAnswered]?.properties };
    },
    // The reply goes to the session that asked, which need not be this chat's own. An empty
    // message is left out.
    async reply({ id, sessionID: asker }: JsonObject, response: PermissionReply['response'], message?: string) {
      asksAnswered += 1;
      const reply = {
        sessionID: String(asker),
        permissionID: String(id),
        directory,
        response,
        ...(message && { message }),
      };
      expect(await block.chat.replyPermission(reply)).toEqual({ ok: true, value: null });
    },
    /** What the model says in the end. */
    async answer(turns = 1): Promise<string> {
      // Turns are counted from the opening of the chat, not from the last prompt. After a second
      // prompt, ask for 2: the idle event of the first turn would satisfy 1 at once.
      await vi.waitFor(() => expect(seen('session.idle').length).toBeGreaterThanOrEqual(turns), PATIENCE);
      return lastAnswer();
    },
  };
}
