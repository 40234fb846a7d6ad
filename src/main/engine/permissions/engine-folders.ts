import { isAbsolute } from 'node:path';
import type { EngineEvent } from '../../../shared/engine-event.ts';

/** Where the engine has worked since it became ready: it lists what waits for the person folder by folder. */
export class EngineFolders {
  readonly #folders = new Set<string>();

  observe({ type, directory }: Pick<EngineEvent, 'type' | 'directory'>): void {
    if (directory === null) return;
    if (type === 'session.deleted') this.#folders.delete(directory);
    else this.note(directory);
  }

  note(folder: string): void {
    if (isAbsolute(folder)) this.#folders.add(folder);
  }

  list(): readonly string[] {
    return [...this.#folders];
  }

  reset(): void {
    this.#folders.clear();
  }
}
