import FileText from 'lucide-react/icons/file-text';
import { shownName } from '../../../shared/hidden-characters.ts';
import { RequestCard, type RequestCardProps } from './request-card.tsx';

/** Before the agent reads a file that it has found in the person's library. */
export function LibraryFileRequestCard({ request, ...answering }: RequestCardProps<'read' | 'other'>) {
  const name = request.libraryFile?.name ?? '';
  return (
    <RequestCard
      icon={FileText}
      label="Orvanta нашла файл"
      answers={[
        ['read', 'Да'],
        ['other', 'Другой'],
      ]}
      {...answering}
    >
      <p className="wrap-anywhere">
        Нашла файл <b className="font-semibold">«{shownName(name)}»</b> — прочитать?
      </p>
    </RequestCard>
  );
}
