/*
 * Checks in a real browser how dialogs, menus, pickers, toasts and tooltips share the focus, the
 * keys and the presses when they lie over one another. Small components stage each case, and the
 * tests drive them with real input, then look at roles, focus and spies. The theme is loaded
 * twice: as styles, since stacking and covering depend on them, and as text, from which the last
 * test reads the size names.
 */
import '../theme.css';
import { useState } from 'react';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import theme from '../theme.css?raw';
import { Button } from './button.tsx';
import { Command, CommandGroup, CommandInput, CommandItem, CommandList, CommandSeparator } from './command.tsx';
import { ConfirmDialog } from './confirm-dialog.tsx';
import { Dialog, DialogContent, DialogTitle } from './dialog.tsx';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from './dropdown-menu.tsx';
import { mergeClasses } from './merge-classes.ts';
import { OptionPicker } from './option-picker.tsx';
import { SearchField } from './search-field.tsx';
import { TextField } from './text-field.tsx';
import { toast } from './toast-store.ts';
import { Toaster } from './toaster.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip.tsx';

/**
 * Locators look the element up at each use, so they can stand here before anything is rendered.
 * Other tests with a button of this name share this one.
 */
const opener = page.getByRole('button', { name: 'Чат' });
const dialog = page.getByRole('dialog', { name: 'Удалить чат?' });
const cancel = page.getByRole('button', { name: 'Отмена' });
const onCancel = vi.fn();

/** A chat's menu, whose last level asks before it deletes. */
function ChatMenu({ busy = false }: { busy?: boolean }) {
  // Kept outside the menu, so the question outlives the entry that asked it.
  const [asking, setAsking] = useState(false);
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button>Чат</Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuSub>
            <DropdownMenuSubTrigger>Ещё</DropdownMenuSubTrigger>
            <DropdownMenuSubContent>
              <DropdownMenuItem onSelect={() => setAsking(true)}>Удалить…</DropdownMenuItem>
            </DropdownMenuSubContent>
          </DropdownMenuSub>
        </DropdownMenuContent>
      </DropdownMenu>
      {asking && (
        <ConfirmDialog
          title="Удалить чат?"
          body="Действие необратимо."
          confirmLabel="Удалить"
          cancelLabel="Отмена"
          busy={busy}
          progress={busy ? 'Удаляю…' : null}
          onConfirm={() => {}}
          onCancel={() => {
            onCancel();
            setAsking(false);
          }}
        />
      )}
      <Toaster />
    </>
  );
}

/**
 * Needs a rendered `ChatMenu`, and returns only once the question can be seen.
 */
async function askToDelete(): Promise<void> {
  await userEvent.click(opener);
  // The first key goes to the menu's only entry, the second opens its submenu, with no reliance on
  // hovering.
  await userEvent.keyboard('{ArrowDown}{ArrowRight}');
  await userEvent.click(page.getByRole('menuitem', { name: 'Удалить…' }));
  await expect.element(dialog).toBeVisible();
}

// The spy is shared by the whole file, so calls from one test would otherwise count in the next.
beforeEach(() => {
  onCancel.mockClear();
});

test('a question asked from a menu is safe to answer with Enter, and gives the focus back to the menu’s button', async () => {
  await render(<ChatMenu />);
  await askToDelete();
  // This is what makes Enter harmless: the key presses the button that has the focus, and that one
  // cancels.
  await expect.element(cancel).toHaveFocus();
  await expect.element(dialog).toHaveAccessibleDescription('Действие необратимо.');
  await userEvent.keyboard('{Enter}');
  await expect.element(dialog).not.toBeInTheDocument();
  // The chosen entry sat two menus deep and is gone by now, so the focus has to get past both
  // menus to the button that opened the first.
  await expect.element(opener).toHaveFocus();
  expect(onCancel).toHaveBeenCalledOnce();
});

/** Asks before it takes a choice. */
function Move() {
  // Null means that nothing is asked; either answer sets it back. The picker's own value stays "a"
  // throughout.
  const [to, setTo] = useState<string | null>(null);
  return (
    <>
      <OptionPicker
        label="Куда"
        value="a"
        options={['a', 'b'].map((value) => ({ value, label: value }))}
        onPick={setTo}
      />
      {to && (
        <ConfirmDialog
          {...{ title: 'Перенести?', body: to, confirmLabel: 'Да', cancelLabel: 'Нет', busy: false }}
          onConfirm={() => setTo(null)}
          onCancel={() => setTo(null)}
        />
      )}
    </>
  );
}

test('a question asked by a choice of a list gives the focus back to the list’s button', async () => {
  await render(<Move />);
  const list = page.getByRole('combobox', { name: 'Куда' });
  await userEvent.click(list);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await userEvent.click(page.getByRole('button', { name: 'Да' }));
  await expect.element(list).toHaveFocus();
});

test('a question stays while its work is under way', async () => {
  // Rendering the same component again later keeps its state, so the question stays open when
  // `busy` goes.
  const { rerender } = await render(<ChatMenu busy />);
  await askToDelete();
  await expect.element(page.getByRole('status')).toHaveTextContent('Удаляю…');
  await expect.element(cancel).toBeDisabled();
  await userEvent.keyboard('{Escape}');
  expect(onCancel).not.toHaveBeenCalled();

  await rerender(<ChatMenu />);
  // A disabled button can't hold the focus, so it has to be given once the button is enabled
  // again.
  await expect.element(cancel).toHaveFocus();
});

test('Escape goes to the dialog, and a press to the toast that came up over it', async () => {
  await render(<ChatMenu />);
  await askToDelete();
  const act = vi.fn();
  toast({ title: 'Не удалось', action: { label: 'Ещё раз', onClick: act } });
  toast({ title: 'Нет связи', variant: 'destructive' });
  // The toast lies outside the dialog, where a press would ordinarily count as one that dismisses
  // it.
  await userEvent.click(page.getByRole('button', { name: 'Ещё раз' }));
  expect(act).toHaveBeenCalledOnce();
  await expect.element(dialog).toBeVisible();

  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).not.toBeInTheDocument();
  // The second toast outlasts the dialog: Escape closed the one layer and not the other.
  await expect.element(page.getByRole('alert')).toHaveTextContent('Нет связи');
});

/**
 * `open` is fixed, so the dialog stays whatever it asks for; the spy counts the requests to close.
 */
function SearchInDialog({ onClosed }: { onClosed: () => void }) {
  // Filled from the start, to give the first Escape something to empty.
  const [query, setQuery] = useState('письма');
  return (
    <Dialog open onOpenChange={onClosed}>
      <DialogContent>
        <DialogTitle>Настройки</DialogTitle>
        <SearchField label="Поиск" value={query} onChange={setQuery} />
      </DialogContent>
    </Dialog>
  );
}

test('of a search in a dialog, Escape first empties the field', async () => {
  const closed = vi.fn();
  await render(<SearchInDialog onClosed={closed} />);
  const field = page.getByRole('searchbox', { name: 'Поиск' });
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(field).toHaveValue('');
  expect(closed).not.toHaveBeenCalled();
  // With the field empty, the same key now reaches the dialog.
  await userEvent.keyboard('{Escape}');
  expect(closed).toHaveBeenCalledOnce();
});

test('of a menu in a dialog, Escape closes the menu alone', async () => {
  const closed = vi.fn();
  await render(
    <Dialog defaultOpen onOpenChange={closed}>
      <DialogContent>
        <DialogTitle>Настройки</DialogTitle>
        <DropdownMenu>
          <DropdownMenuTrigger>Язык</DropdownMenuTrigger>
          <DropdownMenuContent>
            <DropdownMenuItem>Русский</DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </DialogContent>
    </Dialog>,
  );
  await userEvent.click(page.getByRole('button', { name: 'Язык' }));
  await expect.element(page.getByRole('menu')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button', { name: 'Язык' })).toHaveFocus();
  expect(closed).not.toHaveBeenCalled();
  await userEvent.click(page.getByRole('button', { name: 'Закрыть' }));
  // One call in all, made by the close button: this also shows that the spy was listening when
  // Escape was pressed.
  expect(closed).toHaveBeenCalledExactlyOnceWith(false);
});

test.each(['the page', 'a dialog'])('a press beside a menu closes it and does nothing else, in %s', async (place) => {
  // `layerPlace` looks for this id. The section is added before the render, so a dialog's portal
  // comes after it in the body, and the menu must win by its z-index: 60 for the menu and 55 for
  // the sheet beneath it, against the dialog's 50.
  const layers = Object.assign(document.createElement('section'), { id: 'layers' });
  document.body.append(layers);
  // Runs after a failure too, so the second case never meets a leftover element with the same id.
  onTestFinished(() => layers.remove());
  const [sent, closed, chosen] = [vi.fn(), vi.fn(), vi.fn()];
  // Both places get the same content; the margin moves the button aside, clear of the open menu.
  const content = (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger>Язык</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem onSelect={chosen}>Русский</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <Button className="ml-60" onClick={sent}>
        Отправить
      </Button>
    </>
  );
  await render(
    place === 'the page' ? (
      content
    ) : (
      <Dialog defaultOpen onOpenChange={closed}>
        <DialogContent>
          <DialogTitle>Настройки</DialogTitle>
          {content}
        </DialogContent>
      </Dialog>
    ),
  );
  const send = page.getByRole('button', { name: 'Отправить' });
  await userEvent.click(page.getByRole('button', { name: 'Язык' }));
  await expect.element(page.getByRole('menu')).toBeVisible();
  // Without `force` the click would wait for the button to be uncovered, while the point here is
  // to press on the sheet that covers it.
  await userEvent.click(send, { force: true });
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
  expect(sent).not.toHaveBeenCalled();
  await userEvent.click(page.getByRole('button', { name: 'Язык' }));
  await userEvent.click(page.getByRole('menuitem', { name: 'Русский' }));
  expect(chosen).toHaveBeenCalledOnce();
  // No `force` this time: the sheet must have gone with the menu for the press to get through.
  await userEvent.click(send);
  expect(sent).toHaveBeenCalledOnce();
  // Has a meaning only in the dialog; on the page nothing is wired to this spy.
  expect(closed).not.toHaveBeenCalled();
});

test('a menu tells what is chosen', async () => {
  const onSort = vi.fn();
  await render(
    <DropdownMenu defaultOpen>
      <DropdownMenuTrigger>Вид</DropdownMenuTrigger>
      <DropdownMenuContent>
        <DropdownMenuLabel>Порядок</DropdownMenuLabel>
        <DropdownMenuRadioGroup value="title" onValueChange={onSort}>
          <DropdownMenuRadioItem value="title">По названию</DropdownMenuRadioItem>
          <DropdownMenuRadioItem value="created">По дате</DropdownMenuRadioItem>
        </DropdownMenuRadioGroup>
        <DropdownMenuSeparator />
        <DropdownMenuCheckboxItem checked>Подробности</DropdownMenuCheckboxItem>
      </DropdownMenuContent>
    </DropdownMenu>,
  );
  await expect.element(page.getByRole('menuitemcheckbox', { name: 'Подробности' })).toBeChecked();
  await expect.element(page.getByRole('menuitemradio', { name: 'По названию' })).toBeChecked();
  // The group's value is fixed at "title", so the choice shows only in the call.
  await userEvent.click(page.getByRole('menuitemradio', { name: 'По дате' }));
  expect(onSort).toHaveBeenCalledExactlyOnceWith('created');
});

/** A chat's name, asked for by an entry of its menu. */
function RenameMenu({ onRename }: { onRename: () => void }) {
  const [open, setOpen] = useState(false);
  // Closes first and reports afterwards, so that whatever the caller focuses competes with the
  // dialog's own return of the focus.
  const rename = () => {
    setOpen(false);
    onRename();
  };
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button>Чат</Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem onSelect={() => setOpen(true)}>Переименовать…</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <input aria-label="Сообщение" />
      <Dialog open={open} onOpenChange={setOpen}>
        <DialogContent>
          <DialogTitle>Название</DialogTitle>
          <TextField label="Новое название" autoFocus />
          <Button onClick={rename}>Готово</Button>
        </DialogContent>
      </Dialog>
    </>
  );
}

test('a field keeps the focus from the menu that closes behind it, and gives it back unless something has taken it', async () => {
  const field = page.getByLabelText('Новое название');
  const message = page.getByLabelText('Сообщение');
  let writesNext = false;
  // The flag is read when the timer fires, so each round can set it without a new render. In the
  // first round the timer does nothing.
  await render(<RenameMenu onRename={() => setTimeout(() => writesNext && message.element().focus())} />);

  // Two endings: with nothing else focused the menu's button gets the focus back; when the message
  // field has taken it, the dialog must leave it there.
  for (const next of [opener, message]) {
    writesNext = next === message;
    await userEvent.click(opener);
    await userEvent.click(page.getByRole('menuitem'));
    await expect.element(field).toHaveFocus();
    // A menu gives the focus back as it leaves the page, so only after that is it certain that the
    // field has kept it.
    await expect.poll(() => document.querySelector('[role="menu"]')).toBeNull();
    // Keys go to whatever has the focus, so the value checked next proves where it was.
    await userEvent.keyboard('План');
    await expect.element(field).toHaveValue('План');

    await userEvent.click(page.getByRole('button', { name: 'Готово' }));
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
    await expect.element(next).toHaveFocus();
  }
});

test('a list of commands is searched and used by keyboard', async () => {
  const choose = vi.fn();
  await render(
    <Command>
      <CommandInput aria-label="Поиск" autoFocus />
      <CommandList>
        <CommandGroup heading="Чаты">
          <CommandItem onSelect={choose}>План продаж</CommandItem>
        </CommandGroup>
        <CommandSeparator />
        <CommandItem onSelect={choose}>Отчёт за май</CommandItem>
        <CommandItem onSelect={choose}>Отчёт за июнь</CommandItem>
      </CommandList>
    </Command>,
  );
  // The lower-case query leaves two of the three entries, the May and the June report. The first
  // is highlighted, the arrow moves to the second, and Enter picks June.
  await userEvent.keyboard('отчёт{ArrowDown}{Enter}');
  expect(choose).toHaveBeenCalledExactlyOnceWith('Отчёт за июнь');
  await expect.element(page.getByRole('option', { name: 'План продаж' })).not.toBeInTheDocument();
});

test('a tooltip opens for the pointer that rests, describes its button, and gives way to what it covers', async () => {
  const search = page.getByRole('button', { name: 'Поиск' });
  const press = vi.fn();
  // The narrow column puts the second button right under the first, where the tooltip opens.
  await render(
    <div className="flex w-20 flex-col">
      <Tooltip>
        <TooltipTrigger asChild>
          <Button aria-label="Поиск" />
        </TooltipTrigger>
        <TooltipContent side="bottom">Найти в чате</TooltipContent>
      </Tooltip>
      <Button onClick={press}>Чат</Button>
    </div>,
  );
  await userEvent.hover(search);
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Найти в чате');
  await expect.element(search).toHaveAccessibleDescription('Найти в чате');
  // Here `opener` is the plain button below. The long timeout leaves the tooltip time to get out
  // of the way.
  await userEvent.click(opener, { timeout: 10_000 });
  expect(press).toHaveBeenCalledOnce();
});

test('what a caller sets holds over a piece’s default, and a size of the theme is no colour', () => {
  // The two `justify-` classes conflict and the later one wins; `gap-3` has no rival and stays.
  expect(mergeClasses('flex justify-end gap-3', 'justify-between')).toBe('flex gap-3 justify-between');
  // A colon must follow the letters directly: `--text-small:` gives `text-small`, while a name
  // that goes on, as in `--text-small--line-height:`, is passed over.
  const sizes = [...theme.matchAll(/--text-([a-z]+):/g)].map(([, name]) => `text-${name}`);
  // Guards the loop below, which would check nothing if the pattern found no sizes.
  expect(sizes).toContain('text-greeting');
  // For `text-small` the result is `text-destructive text-small`: the size replaces `text-base`,
  // and the colour stays although it begins with `text-` as well.
  for (const size of sizes) expect(mergeClasses('text-base text-destructive', size)).toBe(`text-destructive ${size}`);
});
