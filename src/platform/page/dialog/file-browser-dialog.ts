/*
 * Shows a dialog for choosing files or folders, or a name to save under, without touching the file
 * system itself. What the person does becomes a wish, which the caller takes by `nextWish`; to
 * enter a folder, the caller reads it and hands its contents back through `show`. The list, the
 * name field, the file type and the trail share the entries last shown. No wish closes the dialog:
 * that is up to the caller, who may first complain or ask about replacing a file.
 */
import type { FileFilter } from '../../dialogs/dialogs.ts';
import type {
  FileBrowserRequest,
  FileBrowserWish,
  FolderEntry,
  OpenFileBrowser,
  ShownFolder,
} from '../../drawing/file-browser.ts';
import type { Look } from '../../drawing/window-look.ts';
import { openLayer } from '../layer.ts';
import styles from './dialog.css?inline';
import { element } from './element.ts';
import { createEntryList } from './entry-list.ts';
import { openMessageBox } from './message-box.ts';

export function openFileBrowser(request: FileBrowserRequest, look: Look, alone: boolean): OpenFileBrowser {
  const { pick, texts, filters } = request;
  const picksFolders = pick === 'folder' || pick === 'folders';
  const wishes = createWishes();
  // The list passes an entry's bare name and the trail a whole path, so whoever carries out the
  // wish has to handle both.
  const go = (folder: string) => wishes.tell({ kind: 'go', folder });
  const cancel = () => wishes.tell({ kind: 'cancel' });
  const trail = createFolderTrail(go);
  let entries: readonly FolderEntry[] = [];
  /** What the selection has written into the name field; other text was typed. */
  let selectedText = '';

  const name = element('input', { type: 'text', value: request.proposedName, spellcheck: false, autocomplete: 'off' });
  // `fill` is defined further down, so it is wrapped in a function that looks it up only when the
  // type changes.
  const fileType = createFileTypeField(filters, texts.fileType, () => fill());
  const list = createEntryList({
    language: texts.language,
    many: pick === 'files' || pick === 'folders',
    emptyText: picksFolders ? texts.noSubfolders : texts.emptyFolder,
    onSelected(selected) {
      // Keeps only what can be chosen: folders when folders are picked, files otherwise.
      const named = selected.filter((entry) => entry.isFolder === picksFolders);
      // A folder on the way to the file's place leaves the proposed name alone.
      if (named.length === 0 && pick === 'save') return;
      // Both get the same text, so that `accept` can later tell by comparison whether the person
      // has changed the field.
      name.value = selectedText = named.map((entry) => entry.name).join(', ');
    },
    onOpened: (entry) => open(entry),
  });
  const complaint = element('p', { className: 'complaint', role: 'alert' });

  // Folders are listed whatever the file type, since they lead on to other files; files are left
  // out altogether when folders are picked.
  const fill = () =>
    list.show(entries.filter(({ name: entry, isFolder }) => isFolder || (!picksFolders && fileType.admits(entry))));
  const accept = () => {
    const selected = list.selected().map((entry) => entry.name);
    const typed = name.value.trim();
    // The selection counts only while the field still holds what it wrote there. With `a.md, c.MD`
    // untouched, two names go out; once it's edited, the whole text goes out as one name.
    const names = selected.length > 0 && name.value === selectedText ? selected : typed ? [typed] : [];
    // Without a name there is no file to accept, so the person is sent to the field. For folders
    // the empty list goes out as it is.
    if (names.length === 0 && !picksFolders) return name.focus();
    wishes.tell({ kind: 'accept', names, extension: fileType.extension() });
  };
  const open = (entry: FolderEntry) => (entry.isFolder ? go(entry.name) : accept());
  const makeFolder = async () => {
    const question = { label: texts.newFolder, accept: texts.create, cancel: texts.cancel };
    const made = await askForName(question, look);
    if (made) wishes.tell({ kind: 'make-folder', name: made });
  };

  const pressInList = (press: KeyboardEvent) => {
    const selected = list.selected();
    // A single selected folder is entered by Enter even when folders are being picked; the button
    // is what chooses it.
    if (press.key === 'Enter') selected.length === 1 ? open(selected[0]!) : accept();
    else if (press.key === 'Backspace') trail.goUp();
    else if (list.press(press)) press.preventDefault();
  };
  const { root, surface, close } = openLayer({
    look,
    styles,
    unexpected: request.unexpected,
    // The order matters: Enter in the field and the start of a path are dealt with before the list
    // gets the key, or the list would take `/` for a search.
    onKey(press) {
      if (press.key === 'Escape') cancel();
      else if (press.key === 'ArrowUp' && press.altKey) trail.goUp();
      else if (press.key === 'Enter' && root.activeElement === name) accept();
      else if (/^[/~]$/.test(press.key) && !(root.activeElement instanceof HTMLInputElement)) {
        // The beginning of a path: the key itself still goes into the field.
        name.value = '';
        // The focus moves during the key press and the press isn't prevented, so the browser types
        // the character into the field.
        name.focus();
      } else if (list.element.contains(root.activeElement)) pressInList(press);
    },
  });

  const acceptText = pick === 'save' ? texts.save : picksFolders ? texts.choose : texts.open;
  if (alone) surface.className = 'alone';
  surface.append(
    element('div', { className: 'browser card', role: 'dialog', ariaLabel: request.title }, [
      element('h1', { textContent: request.title }),
      element('header', {}, [
        trail.element,
        element('button', { textContent: texts.newFolder, onclick: () => void makeFolder() }),
      ]),
      list.element,
      complaint,
      element('footer', {}, [
        element('label', {}, [texts.name, name]),
        fileType.element,
        element('button', { textContent: texts.cancel, onclick: cancel }),
        element('button', { textContent: acceptText, className: 'main', onclick: accept }),
      ]),
    ]),
  );

  if (pick === 'save') {
    name.focus();
    // For `Чат.md` the first three characters are selected, so typing a new name keeps `.md`.
    name.setSelectionRange(0, stemLength(name.value));
  }

  return {
    nextWish: wishes.next,
    // Called for every folder, the first included. It clears the complaint and, except when
    // saving, the name, which belonged to the previous folder.
    show(folder) {
      // Somebody who was typing a name stays in the field when another folder appears.
      const wasInField = root.activeElement === name;
      entries = folder.entries;
      complaint.textContent = '';
      trail.show(folder.trail);
      if (pick !== 'save') name.value = selectedText = '';
      fill();
      if (wasInField) name.focus();
      else list.focus();
    },
    complain(text) {
      complaint.textContent = text;
    },
    // Cancelling is both the default and the answer to Escape, so only a deliberate choice of
    // button 1 gives true. The file name is put in by a function because `replace` would read
    // signs such as `$&` in a plain string as patterns.
    async confirmReplacing(file) {
      const box = {
        kind: 'warning' as const,
        message: texts.replaceQuestion.replace('{name}', () => file),
        detail: '',
        buttons: [texts.cancel, texts.replace],
        defaultButton: 0,
        cancelButton: 0,
        checkbox: '',
        unexpected: false,
      };
      return (await openMessageBox(box, look, false).answer()).button === 1;
    },
    close,
  };
}

/** Without the ending, which stays when the person types another name. */
function stemLength(name: string): number {
  const dot = name.lastIndexOf('.');
  // `archive.tar.gz` gives 11, up to the last dot. A dot at the very start begins no ending, so
  // `.profile` counts whole, as does a name without a dot.
  return dot > 0 ? dot : name.length;
}

/** Which kinds of files are shown; seen only where there is a choice. */
function createFileTypeField(filters: readonly FileFilter[], label: string, onChange: () => void) {
  const field = element(
    'select',
    { hidden: filters.length < 2, ariaLabel: label, onchange: onChange },
    filters.map((filter) => element('option', { textContent: filter.name })),
  );
  // Without filters `selectedIndex` is -1, no filter is found and everything is admitted.
  const extensions = () => filters[Math.max(0, field.selectedIndex)]?.extensions ?? ['*'];
  return {
    element: field,
    // The dot is part of the comparison: `c.MD` passes for `md`, but a file called just `md`
    // doesn't.
    admits: (file: string) =>
      extensions().some((extension) => extension === '*' || file.toLowerCase().endsWith(`.${extension.toLowerCase()}`)),
    /** For a new file whose name has none; empty where all kinds are shown. */
    extension: () => extensions()[0]?.replace('*', '') ?? '',
  };
}

/** The way from the root to the shown folder, each step a button. */
function createFolderTrail(go: (folder: string) => void) {
  const trail = element('nav');
  let steps: ShownFolder['trail'] = [];
  return {
    element: trail,
    show(shown: ShownFolder['trail']) {
      steps = shown;
      const drawStep = ({ name, path }: (typeof steps)[number]) =>
        element('button', { className: 'step', textContent: name, onclick: () => go(path) });
      trail.replaceChildren(...steps.map(drawStep));
      // Scrolls to the end, so that the shown folder is in view when the way is too long to fit.
      trail.scrollLeft = trail.scrollWidth;
    },
    goUp() {
      // The last step is the shown folder and the one before it its parent; at the root there is
      // none, and nothing happens.
      const parent = steps.at(-2);
      if (parent) go(parent.path);
    },
  };
}

/** Hands each wish to whoever waits for one; the latest waits itself while nobody does. */
function createWishes() {
  // At most one of the two is set. A wish told while another is kept replaces it, so two quick
  // presses may leave just the later one.
  let take: ((wish: FileBrowserWish) => void) | null = null;
  let kept: FileBrowserWish | null = null;
  return {
    tell(wish: FileBrowserWish) {
      if (take) take(wish);
      else kept = wish;
      take = null;
    },
    // Ask again only after the last promise has settled: a second call while one waits takes its
    // place, and the first never settles.
    next: () =>
      new Promise<FileBrowserWish>((settle) => {
        if (kept) settle(kept);
        else take = settle;
        kept = null;
      }),
  };
}

interface NameQuestion {
  readonly label: string;
  readonly accept: string;
  readonly cancel: string;
}

/** Null when the person gives no name. */
function askForName({ label, accept, cancel }: NameQuestion, look: Look): Promise<string | null> {
  return new Promise((settle) => {
    // `layer` is declared below, but this runs only on a key or click, when it has long been set.
    const answer = (name: string | null) => {
      layer.close();
      settle(name);
    };
    const field = element('input', { type: 'text', spellcheck: false, autocomplete: 'off' });
    // A name of nothing but spaces counts as none and gives null, just like cancelling.
    const take = () => answer(field.value.trim() || null);
    const layer = openLayer({
      look,
      styles,
      onKey: ({ key }) => {
        if (key === 'Escape') answer(null);
        // Enter takes the name only from the field; with the focus on the cancelling button it
        // mustn't create a folder.
        if (key === 'Enter' && layer.root.activeElement === field) take();
      },
    });
    layer.surface.append(
      element('div', { className: 'question card' }, [
        element('label', {}, [label, field]),
        element('footer', {}, [
          element('button', { textContent: cancel, onclick: () => answer(null) }),
          element('button', { textContent: accept, className: 'main', onclick: take }),
        ]),
      ]),
    );
    field.focus();
  });
}
