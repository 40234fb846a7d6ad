/*
 * Shows what came with the current message, pictures first and the other files as chips below. The
 * split rests on pictureUrlOf: an attachment counts as a picture when its content holds a URL that
 * isPictureUrl accepts, whatever its type says. Both halves ask the same function, so no
 * attachment is shown twice or lost between them. A picture that turns out broken becomes a chip
 * in its place.
 */
import { memo, useState } from 'react';
import { AttachmentChip } from '../../composer/attachments/attachment-chip.tsx';
import { factsOf } from '../../composer/attachments/attachment-facts.ts';
import { imageSize } from '../../pictures/picture-size.ts';
import { isPictureUrl } from '../../pictures/picture-types.ts';
import { frameFor, ViewablePicture } from '../../pictures/viewable-picture.tsx';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { useMessage } from '../../thread-runtime/use-thread.ts';

const ONE_PICTURE_HEIGHT = 200;
const SEVERAL_PICTURES_HEIGHT = 120;

const ROW = 'mb-2 flex max-w-4/5 flex-wrap justify-end gap-2';

/** What the person gave along with the current message. */
export function MessageAttachments() {
  const attachments = useMessage((message) => message.attachments);
  const files = attachments?.filter((attachment) => pictureUrlOf(attachment) === null) ?? [];
  return (
    <>
      <MessagePictures attachments={attachments} />
      {files.length > 0 && (
        <div className={ROW}>
          {files.map((attachment) => (
            <MessageAttachmentChip key={attachment.id} attachment={attachment} />
          ))}
        </div>
      )}
    </>
  );
}

function MessagePictures({ attachments = [] }: { readonly attachments: readonly Attachment[] | undefined }) {
  const pictures = attachments.flatMap((attachment) => {
    const url = pictureUrlOf(attachment);
    // flatMap drops the empty array, so those that stay have a URL that is certainly not null.
    return url === null ? [] : { attachment, url };
  });
  if (pictures.length === 0) return null;
  // Only pictures count here: one picture sent with three documents still gets the larger height.
  const limit = pictures.length === 1 ? ONE_PICTURE_HEIGHT : SEVERAL_PICTURES_HEIGHT;
  return (
    <div className={`${ROW} items-end`}>
      {pictures.map(({ attachment, url }) => (
        <MessagePicture key={attachment.id} attachment={attachment} url={url} limit={limit} />
      ))}
    </div>
  );
}

function pictureUrlOf({ content = [] }: Attachment): string | null {
  // Parts of other types are tried by their data, so a picture sent as a file counts too. The
  // first accepted URL wins.
  const urls = content.map((part) => (part.type === 'image' ? part.image : part.data));
  return urls.find(isPictureUrl) ?? null;
}

interface MessagePictureProps {
  readonly attachment: Attachment;
  readonly url: string;
  readonly limit: number;
}

/**
 * memo compares the props one by one, which is why the attachment and URL come separately and not
 * in the wrapper object that is new at each render.
 */
const MessagePicture = memo(function MessagePicture({ attachment, url, limit }: MessagePictureProps) {
  const [broken, setBroken] = useState(false);
  // The type is set because the attachment was judged by its URL and may carry another one.
  if (broken) return <AttachmentChip attachment={{ ...attachment, type: 'image' }} />;
  return (
    <ViewablePicture
      url={url}
      name={attachment.name}
      onBroken={() => setBroken(true)}
      className="rounded-card"
      style={frameFor(imageSize(url), limit)}
    />
  );
});

function MessageAttachmentChip({ attachment }: { readonly attachment: Attachment }) {
  const { leftOut } = factsOf(attachment);
  // Only undefined means that the file was sent; an empty reason still counts as a refusal.
  const refused = leftOut !== undefined;
  return <AttachmentChip attachment={attachment} refused={refused} state={refused && `не отправлен: ${leftOut}`} />;
}
