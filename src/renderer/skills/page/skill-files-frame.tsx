/*
 * Shows a skill's files as a list on the left and the chosen one on the right. SkillFiles keeps
 * the chosen path and whether Markdown is shown as source; the file itself is looked up anew from
 * the contents at each render. FileList reports clicks through onPick and keeps only its own
 * folded folders, and FileBody decides between a note on a binary file, rendered Markdown and
 * plain text.
 */
import Code from 'lucide-react/icons/code';
import FileText from 'lucide-react/icons/file-text';
import Paperclip from 'lucide-react/icons/paperclip';
import { useState } from 'react';
import { shownName } from '../../../shared/hidden-characters.ts';
import { toggled } from '../../../shared/toggled.ts';
import { Button } from '../../kit/button.tsx';
import { Chevron } from '../../kit/chevron.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { MarkdownFile } from './markdown-file.tsx';
import { binaryFileWords, fileKind, fileTree, SKILL_FILE, type SkillFileEntry } from './skill-files.ts';

/** Neither is there while they are on their way. */
export interface SkillContents {
  readonly files: readonly SkillFileEntry[] | null;
  /**
   * Shown in the place of the file's text when there is no file to show.
   */
  readonly failure: string | null;
}

/** The files of a skill beside the one that is being read. */
export function SkillFiles({ contents: { files, failure } }: { readonly contents: SkillContents }) {
  // A path is kept and not the file, so the choice can be made before the files arrive and holds
  // when the list is replaced.
  const [chosen, setChosen] = useState(SKILL_FILE);
  const [asSource, setAsSource] = useState(false);
  // A path that isn't in the list falls back to the first file. It is undefined while files is
  // null or empty.
  const shown = files?.find(({ path }) => path === chosen) ?? files?.[0];
  const pick = (path: string) => {
    setChosen(path);
    // Each picked file starts out rendered; otherwise the source view of one Markdown file would
    // carry over to the next.
    setAsSource(false);
  };
  // A file with binaryBytes doesn't count as Markdown whatever its name, so it gets neither the
  // switch nor the renderer.
  const isMarkdown = shown !== undefined && shown.binaryBytes === undefined && fileKind(shown.path) === 'markdown';
  return (
    <div className="flex min-h-72 flex-1 overflow-hidden rounded-card border border-border">
      <FileList files={files ?? []} shown={shown?.path} isLoading={!files && failure === null} onPick={pick} />
      <div className="flex min-w-0 flex-1 flex-col">
        {shown && (
          <div className="flex h-10 shrink-0 items-center justify-between gap-3 border-b border-border pr-1.5 pl-4">
            <span className="truncate font-mono text-caption text-muted-foreground">/{shownName(shown.path)}</span>
            {isMarkdown && (
              <Button
                size="small"
                onClick={() => setAsSource(!asSource)}
                className="h-7 text-caption text-muted-foreground"
              >
                <Code aria-hidden="true" size={14} />
                {asSource ? 'Показать текстом' : 'Показать исходник'}
              </Button>
            )}
          </div>
        )}
        <div key={shown?.path} className="min-h-0 flex-1 overflow-y-auto px-4 py-3.5">
          {!shown && <p className="text-muted-foreground">{failure ?? 'Читаем содержимое…'}</p>}
          {shown && <FileBody file={shown} isRendered={isMarkdown && !asSource} />}
        </div>
      </div>
    </div>
  );
}

/**
 * isRendered already takes in both the kind of file and the person's switch, so FileBody needn't
 * look at the path.
 */
interface FileBodyProps {
  readonly file: SkillFileEntry;
  readonly isRendered: boolean;
}

function FileBody({ file: { content, binaryBytes }, isRendered }: FileBodyProps) {
  // Compared with undefined because a size of 0 is falsy and would otherwise pass for text.
  if (binaryBytes !== undefined) return <p className="text-muted-foreground">{binaryFileWords(binaryBytes)}</p>;
  if (isRendered) return <MarkdownFile text={content} />;
  return <pre className="font-mono text-small whitespace-pre-wrap wrap-anywhere">{content}</pre>;
}

interface FileListProps {
  readonly files: readonly SkillFileEntry[];
  readonly shown: string | undefined;
  /**
   * False once reading has failed, too, so the list doesn't go on saying that it loads beside the
   * failure.
   */
  readonly isLoading: boolean;
  readonly onPick: (path: string) => void;
}

function FileList({ files, shown, isLoading, onPick }: FileListProps) {
  // Holds the folders that are closed, not those that are open, so every folder starts open, also
  // one that arrives after the first render.
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  const { root, folders } = fileTree(files);
  // Draws root files and files in folders alike. The full path serves as key, for comparison with
  // the shown file and for onPick, while the label is only what is read in the list.
  const button = ({ path, label }: { readonly path: string; readonly label: string }, isInside: boolean) => (
    <FileButton key={path} {...{ path, label, isInside }} isShown={path === shown} onPick={() => onPick(path)} />
  );
  return (
    <nav aria-label="Файлы навыка" className="w-52 shrink-0 overflow-y-auto border-r border-border bg-muted/30 p-1.5">
      {root.map((file) => button(file, false))}
      {folders.map(({ name, files: inside }) => {
        // Folding hides the buttons alone: the file being shown stays on the right even when its
        // folder is closed.
        const isOpen = !folded.has(name);
        return (
          <div key={name}>
            <button
              type="button"
              aria-expanded={isOpen}
              onClick={() => setFolded(toggled(folded, name))}
              className={ENTRY}
            >
              <Chevron open={isOpen} />
              <span className="truncate">{shownName(name)}</span>
            </button>
            {isOpen && inside.map((file) => button(file, true))}
          </div>
        );
      })}
      {isLoading && <p className="px-2 py-1.5 text-small text-muted-foreground">Загрузка…</p>}
    </nav>
  );
}

/**
 * Shared by folders and files. The highlight hangs on aria-current, which only file buttons set,
 * so what is seen and what a screen reader is told can't drift apart.
 */
const ENTRY =
  'flex h-8 w-full items-center gap-2 rounded-control px-2 text-left text-small -outline-offset-2 transition-colors hover:bg-muted aria-[current=true]:bg-border aria-[current=true]:font-medium';

/**
 * isInside only indents the entry, and isShown marks it as the current one.
 */
interface FileButtonProps {
  readonly path: string;
  readonly label: string;
  readonly isInside: boolean;
  readonly isShown: boolean;
  readonly onPick: () => void;
}

function FileButton({ path, label, isInside, isShown, onPick }: FileButtonProps) {
  // The whole path is compared, not the label, so a file elsewhere with the same label doesn't get
  // the sign of the skill's main file.
  const Sign = path === SKILL_FILE ? FileText : Paperclip;
  return (
    <button
      type="button"
      aria-current={isShown}
      title={shownName(path)}
      onClick={onPick}
      className={mergeClasses(ENTRY, isInside && 'pl-7')}
    >
      <Sign aria-hidden="true" size={14} className="shrink-0 text-muted-foreground" />
      <span className="truncate">{shownName(label)}</span>
    </button>
  );
}
