import { type WindowsTool, windowsTool } from './windows-tool.ts';

export type RegistryValue = string | number;

/** The registry of Windows. A value without a name is its key's default one. */
export interface WindowsRegistry {
  /** Null where there is none, or none that this person may read. */
  read(key: string, name?: string): Promise<RegistryValue | null>;
  write(key: string, value: RegistryValue, name?: string): Promise<void>;
  /** The key with all below it; nothing happens where there is none. */
  remove(key: string): Promise<void>;
}

export function createWindowsRegistry(reg: WindowsTool = windowsTool('reg')): WindowsRegistry {
  const nameArgs = (name: string | undefined) => (name === undefined ? ['/ve'] : ['/v', name]);
  return {
    async read(key, name) {
      const output = await reg(['query', key, ...nameArgs(name)]).catch(nullOnRefusal);
      return output === null ? null : readValue(output, name);
    },
    async write(key, value, name) {
      const type = typeof value === 'number' ? 'REG_DWORD' : 'REG_SZ';
      await reg(['add', key, ...nameArgs(name), '/t', type, '/d', String(value), '/f']);
    },
    async remove(key) {
      await reg(['delete', key, '/f']).catch(nullOnRefusal);
    },
  };
}

/** It ends with a code of its own when there is no such key; without one it hasn't looked. */
function nullOnRefusal(fault: { readonly code?: unknown }): null {
  if (typeof fault.code === 'number') return null;
  throw fault;
}

const VALUE_LINE = /^ {4}.+? {4}(REG_\w+) {4}(.*)$/m;
/** "(value not set)", in the system's language. */
const NO_VALUE = /^\([^)]*\)$/;

function readValue(output: string, name: string | undefined): RegistryValue | null {
  const [, type, data = ''] = VALUE_LINE.exec(output.replaceAll('\r', '')) ?? [];
  if (type === undefined || (name === undefined && NO_VALUE.test(data))) return null;
  return type === 'REG_DWORD' ? Number(data) : data;
}
