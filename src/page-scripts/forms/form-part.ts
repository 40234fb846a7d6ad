/*
 * Joins the functions that describe and find fields to the page in two ways: as a global object
 * for code in the page, and as runtime commands that unpack their named arguments and pass them
 * on. The work itself is done in the imported modules.
 */
import type { PageRuntime } from '../commands/page-commands.ts';
import { definePageGlobal, pageGlobal } from '../runtime/page-globals.ts';
import { isSecretField, watchPasswords } from '../seeing/secret-fields.ts';
import { describeFields } from './field-descriptions.ts';
import { findOptionNear, findPrimaryButton, isShownNear, listSuggestions } from './filled-in-place.ts';
import { mapPage, outlineForm } from './form-overviews.ts';
import { byPax } from './marks.ts';

/** Tells what a person sees of a page's fields, and finds what filling them in needs. */
export function formPart(runtime: PageRuntime): void {
  // The global doubles as a sign that the part is set up; a second run in the same document
  // returns before it watches passwords or registers commands again.
  if (pageGlobal('OrvantaForm')) return;
  definePageGlobal('OrvantaForm', {
    byPax,
    paxinfo: describeFields,
    outline: outlineForm,
    pageMap: mapPage,
    primaryButton: findPrimaryButton,
    shownNear: isShownNear,
    nearOption: findOptionNear,
    // Wrapped so that only the element is passed on, and no caller can set the options of
    // isSecretField.
    secret: (element) => isSecretField(element),
  });
  watchPasswords(document);
  runtime.command('paxinfo', ({ ids }) => describeFields(ids));
  runtime.command('outline', ({ fields }) => outlineForm(fields));
  runtime.command('pageMap', ({ fields, max }) => mapPage(fields, max));
  runtime.command('primaryButton', ({ pax, exclude }) => findPrimaryButton(pax, exclude));
  runtime.command('shownNear', ({ pax, val }) => isShownNear(pax, val));
  runtime.command('nearOption', ({ pax, val }) => findOptionNear(pax, val));
  runtime.command('suggestions', ({ pax }) => listSuggestions(pax));
}
