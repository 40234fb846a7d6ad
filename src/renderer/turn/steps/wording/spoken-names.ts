/** The last part of a path. */
export const baseName = (path: string) => path.split(/[/\\]/).findLast((segment) => segment !== '') ?? path;

export const pageName = (address: string) =>
  address
    .replace(/^[a-z]+:\/\//i, '')
    .replace(/^www\./i, '')
    .replace(/\/+$/, '');

/** A tool's name as words. */
export const spelled = (name: string) => name.replace(/[_-]+/g, ' ').trim();
