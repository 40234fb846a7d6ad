import { isJsonObject } from '../../../contract/json-object.ts';
import { askBox, type BoxAccess, type BoxRequest } from '../box-fetch.ts';
import { isPassingRefusal } from '../passing-refusal.ts';

const PATH = '/v1/me/skill-prefs';

/** The server keeps no choices of skills. */
export class SkillPrefsUnsupported extends Error {
  override readonly name = 'SkillPrefsUnsupported';
}

/** The ids of the skills that the person has switched off, as the server keeps them for all of their devices. */
export interface BoxSkillPrefs {
  read(): Promise<readonly string[]>;
  /** Gives back what the server keeps now. */
  write(disabled: readonly string[]): Promise<readonly string[]>;
}

export function boxSkillPrefs(access: BoxAccess): BoxSkillPrefs {
  const ask = async (question: Omit<BoxRequest, 'path'>) => {
    const answer = await askBox(access, { ...question, path: PATH });
    if (answer.outcome === 'no_session') throw new Error('Skill preferences need a session');
    if (answer.outcome === 'unreachable') throw new Error(answer.reason);
    const { status, body } = answer;
    if (status !== 200) {
      const Failure = isPassingRefusal(status) ? Error : SkillPrefsUnsupported;
      throw new Failure(`Skill preferences answered with status ${status}`);
    }
    // Read as "nothing is switched off", an empty or foreign page would undo the person's choices.
    if (!isJsonObject(body)) throw new Error('Skill preferences answered with an unexpected shape');
    return Array.isArray(body.disabled) ? body.disabled.filter((id) => typeof id === 'string') : [];
  };
  return {
    read: () => ask({}),
    write: (disabled) => ask({ method: 'PUT', json: { disabled } }),
  };
}
