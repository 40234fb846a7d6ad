/*
 * Draws one attachment as a chip: an icon, the name, a line for its state and room for controls.
 * The caller supplies state and controls, and an empty state line is hidden. `refused` recolours
 * the frame, icon and state line through one data attribute, which is left out when false because
 * the styles ask only whether it is there.
 */
import type { LucideIcon } from 'lucide-react';
import ChartColumn from 'lucide-react/icons/chart-column';
import File from 'lucide-react/icons/file';
import FileText from 'lucide-react/icons/file-text';
import Folder from 'lucide-react/icons/folder';
import Image from 'lucide-react/icons/image';
import type { ReactNode } from 'react';
import { shownName } from '../../../shared/hidden-characters.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { FOLDER_MIME } from './file-types.ts';

/** The type of what points the model at a dashboard, and is no file. */
export const BLOCK_CHIP_MIME = 'application/x-orvanta-dashboard-block';

const ICONS = { image: Image, document: FileText, file: File };
/**
 * Looked up by media type before `ICONS`. A folder has the type `file`, for example, and would
 * otherwise get the plain file icon.
 */
const OWN_ICONS: Readonly<Record<string, LucideIcon>> = { [BLOCK_CHIP_MIME]: ChartColumn, [FOLDER_MIME]: Folder };

interface AttachmentChipProps {
  readonly attachment: Pick<Attachment, 'type' | 'name' | 'contentType'>;
  /** It doesn't go with the message. */
  readonly refused?: boolean;
  /** How it stands, under its name. */
  readonly state?: ReactNode;
  /** What can be done with it. */
  readonly children?: ReactNode;
}

/** A file of a message, by its name. */
export function AttachmentChip({ attachment, refused = false, state, children }: AttachmentChipProps) {
  const { type, contentType } = attachment;
  // Used for the text and the tooltip alike: the text is cut off when too long, and the tooltip
  // shows the rest.
  const name = shownName(attachment.name);
  const Icon = OWN_ICONS[contentType] ?? ICONS[type];
  return (
    <div
      data-refused={refused || undefined}
      className="group/chip flex min-h-12 max-w-full items-center gap-2.5 rounded-card border border-border bg-card py-1.5 pr-3 pl-3 text-left data-refused:border-destructive/30 data-refused:bg-destructive-surface"
    >
      <Icon
        aria-hidden="true"
        size={18}
        className="shrink-0 text-muted-foreground group-data-refused/chip:text-destructive"
      />
      <div className="min-w-0 flex-1">
        <div title={name} className="max-w-40 truncate text-small">
          {name}
        </div>
        <div className="text-caption text-muted-foreground tabular-nums group-data-refused/chip:text-destructive empty:hidden">
          {state}
        </div>
      </div>
      {children}
    </div>
  );
}
