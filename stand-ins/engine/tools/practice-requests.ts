/*
 * Builds tools that ask for a permission and, once it is granted, report just that. Each entry of
 * the list gives a permission, arguments with defaults and a function that turns them into the
 * subject and details of the question; `practiceRequest` joins these into a tool through
 * `defineTool`. A refusal makes `ask` fail, so the tool fails with it.
 */
import { stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { z } from 'zod';
import {
  BLENDER_RUN_PYTHON,
  BROWSER_IRREVERSIBLE,
  BROWSER_SITE,
  LIBRARY_FILE_PERMISSION,
  LOCAL_FILE_UPLOAD_PERMISSION,
  SPREADSHEET_OVERWRITE_PERMISSION,
} from '../../../src/contract/tool-names.ts';
import { defineTool, type EngineTool, type PermissionQuestion, type ToolCall } from './engine-tool.ts';

/** Whatever isn't given has an example, so that a name alone makes a request. */
const address = z.string().default('https://shop.example/cart');
const flag = z.boolean().default(false);

/**
 * They ask as the browser, the library and the office programs do, and then only say so: each stands in for the tools of
 * an application that may not be there. Named after what they ask for.
 */
export const practiceRequests: readonly EngineTool[] = [
  practiceRequest(
    BROWSER_SITE,
    { url: address, frame: flag, navigation: flag, input: flag, allowed: flag },
    ({ input, ...step }) => {
      // `new URL` would throw on text that is no address; the empty object leaves `host` and
      // `site` undefined instead.
      const { hostname: host, origin: site } = URL.canParse(step.url) ? new URL(step.url) : {};
      // `input` gets into the details only when it is true; the other flags go along even when
      // false.
      return { about: String(host), metadata: { host, site, ...step, ...(input && { input }) } };
    },
  ),
  practiceRequest(BROWSER_IRREVERSIBLE, { url: address, title: z.string().default('Оплатить заказ') }, (step) => ({
    about: step.title,
    metadata: step,
  })),
  practiceRequest(
    LIBRARY_FILE_PERMISSION,
    { fileId: z.string().default('fil_practice'), name: z.string().default('Договор поставки.docx') },
    (file) => ({ about: file.fileId, metadata: file }),
  ),
  practiceRequest(LOCAL_FILE_UPLOAD_PERMISSION, { path: z.string().default('смета.xlsx') }, async ({ path }, call) => {
    const localPath = resolve(call.directory, path);
    // A missing file gets a made-up size, so the question can be tried without one. An empty file
    // keeps its 0, because `??` replaces only null and undefined.
    const sizeBytes = (await stat(localPath).catch(() => null))?.size ?? 48_213;
    return { about: localPath, metadata: { name: basename(localPath), sizeBytes, localPath } };
  }),
  practiceRequest(BLENDER_RUN_PYTHON, { code: z.string().default('import bpy') }, () => ({ about: '*', metadata: {} })),
  practiceRequest(SPREADSHEET_OVERWRITE_PERMISSION, { title: z.string().default('Бюджет.xlsx') }, (book) => ({
    about: book.title,
    metadata: book,
  })),
];

/**
 * `about` serves twice: as the one pattern of the question and as the title of the answer.
 */
interface Asked {
  readonly about: string;
  readonly metadata: PermissionQuestion['metadata'];
}

/**
 * Has to stay a function declaration: the list above calls it while the module loads, when a
 * `const` down here would not be set yet.
 */
function practiceRequest<Arguments extends z.ZodRawShape>(
  permission: string,
  args: Arguments,
  asked: (args: z.output<z.ZodObject<Arguments>>, call: ToolCall) => Asked | Promise<Asked>,
): EngineTool {
  return defineTool({
    id: permission,
    description: `Only asks for the permission ${permission}, to try that out. Use it when the person names it.`,
    args,
    async execute(given, call) {
      const { about, metadata } = await asked(given, call);
      // With `always` empty, a lasting yes has nothing to cover.
      await call.ask({ permission, patterns: [about], always: [], metadata });
      return { title: about, output: `${permission} was allowed. This practice engine does nothing more.` };
    },
  });
}
