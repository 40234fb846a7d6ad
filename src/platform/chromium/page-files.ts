/*
 * Finds the file that an address names below a folder, on the disk or, once the folder is kept, in
 * memory. Both ways share the same path resolution and the same check, so they agree on what an
 * address means. No such file gives null, while other read errors reach the caller.
 */
import { readdir, readFile } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';

const CONTENT_TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.ogg': 'audio/ogg',
  '.otf': 'font/otf',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

export interface PageFile {
  readonly contentType: string;
  readonly body: Buffer;
}

export interface PageFiles {
  /** The file that an address names below the folder, or null. A folder's own file is its index.html. */
  read(folder: string, addressPath: string): Promise<PageFile | null>;
  /** From now on the folder answers from memory: an update takes its files away under the running program. */
  keep(folder: string): Promise<void>;
}

export function createPageFiles(): PageFiles {
  /** By folder and by path. */
  const kept = new Map<string, ReadonlyMap<string, Buffer>>();

  return {
    async read(folder, addressPath) {
      const root = resolve(folder);
      const path = filePath(root, addressPath);
      // Compared after resolving, when no `..` is left. The separator counts:
      // `/app/page-secret/key.txt` starts with `/app/page`, but not with `/app/page/`.
      if (!path?.startsWith(root + sep)) return null;
      const files = kept.get(root);
      // A kept folder doesn't fall back on the disk: what its map lacks is absent.
      const body = files ? files.get(path) : await readIfThere(path);
      // An empty file is still a `Buffer` and so gets served.
      return body
        ? { contentType: CONTENT_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream', body }
        : null;
    },
    async keep(folder) {
      const root = resolve(folder);
      if (kept.has(root)) return;
      const files = new Map<string, Buffer>();
      for (const entry of await readdir(root, { recursive: true, withFileTypes: true })) {
        const path = join(entry.parentPath, entry.name);
        if (entry.isFile()) files.set(path, await readFile(path));
      }
      // Set only when every file has been read. Until then the disk answers, and a failed read
      // leaves nothing half kept.
      kept.set(root, files);
    },
  };
}

/**
 * What reading gives for a missing file, a path through a file, a folder, too long a name, and a
 * path with a NUL character, as `%00` makes one.
 */
const ABSENT: ReadonlySet<string> = new Set(['ENOENT', 'ENOTDIR', 'EISDIR', 'ENAMETOOLONG', 'ERR_INVALID_ARG_VALUE']);

async function readIfThere(path: string): Promise<Buffer | null> {
  try {
    return await readFile(path);
  } catch (error) {
    if (ABSENT.has((error as NodeJS.ErrnoException).code ?? '')) return null;
    throw error;
  }
}

/**
 * Decodes before resolving, so `%2e%2e` and `%2f` act as `..` and `/`. The dot in front makes the
 * path relative to the root: `/` becomes `./index.html`. `/..%2fkey.txt` becomes `./../key.txt`,
 * which lands beside the root and is refused by `read`. A broken escape such as `/%` throws and
 * gives null.
 */
function filePath(root: string, addressPath: string): string | null {
  try {
    const path = decodeURIComponent(addressPath);
    return resolve(root, `.${path.endsWith('/') ? `${path}index.html` : path}`);
  } catch {
    return null;
  }
}
