import type { Application } from './application/application.ts';
import type { Page } from './page.ts';

/** The pages of the program that are there now. */
export function watchOpenPages(application: Pick<Application, 'onPage'>): () => Page[] {
  const pages = new Set<Page>();
  application.onPage((page) => pages.add(page));
  return () => {
    for (const page of pages) if (page.destroyed) pages.delete(page);
    return [...pages];
  };
}
