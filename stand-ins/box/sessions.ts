/*
 * Signs people in and out and guards routes with bearer tokens. The token goes to the person,
 * while the folder keeps only its hash, so each request is matched by hashing what it brings.
 * Sessions and users are read from the folder at every call, so a sign-out counts from the next
 * request on.
 */
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { Call, Reply } from '../local-server.ts';
import type { BoxFolder, User } from './box-data.ts';
import { hashPassword, passwordFits } from './password.ts';

export interface Sessions {
  /** The new session's token, or null for a wrong address or password. */
  signIn(email: string, password: string): Promise<string | null>;
  /** A route for signed-in people only. */
  signedIn(answer: (user: User, call: Call) => Reply | Promise<Reply>): (call: Call) => Promise<Reply>;
  /**
   * Ends just the session of this token; an unknown one changes nothing.
   */
  signOut(authorization: string | undefined): Promise<void>;
}

export function createSessions(folder: BoxFolder): Sessions {
  /** Checked for unknown addresses, so that the answer's delay doesn't tell which addresses exist. */
  const nobody = hashPassword(randomBytes(16).toString('hex'));

  const userOf = (authorization: string | undefined): User | null => {
    const hash = hashToken(tokenOf(authorization));
    const { sessions, users } = folder.data();
    // `timingSafeEqual` throws on unequal lengths; both sides are hex SHA-256, 64 characters each.
    const session = sessions.find(({ tokenHash }) => timingSafeEqual(Buffer.from(tokenHash), Buffer.from(hash)));
    return users.find(({ id }) => id === session?.userId) ?? null;
  };

  return {
    async signIn(email, password) {
      // Finds only addresses stored in lower case.
      const user = folder.data().users.find((user) => user.email === email.trim().toLowerCase());
      const fits = await passwordFits(password, user?.passwordHash ?? (await nobody));
      if (!user || !fits) return null;
      const token = randomBytes(32).toString('base64url');
      const session = { tokenHash: hashToken(token), userId: user.id };
      // Saved before the token is handed out, so it works at once.
      await folder.change((data) => ({ ...data, sessions: [...data.sessions, session] }));
      return token;
    },
    signedIn: (answer) => async (call) => {
      const user = userOf(call.request.headers.authorization);
      return user ? answer(user, call) : { status: 401, body: { error: 'unauthorized' } };
    },
    signOut(authorization) {
      const hash = hashToken(tokenOf(authorization));
      return folder.change((data) => ({
        ...data,
        sessions: data.sessions.filter(({ tokenHash }) => tokenHash !== hash),
      }));
    },
  };
}

/**
 * `Bearer abc` and `bearer abc` both give `abc`.
 */
const tokenOf = (authorization = '') => authorization.replace(/^Bearer /i, '');

const hashToken = (token: string) => createHash('sha256').update(token).digest('hex');
