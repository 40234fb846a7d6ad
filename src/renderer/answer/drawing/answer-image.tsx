import Picture from 'lucide-react/icons/image';

/** Stands for a picture by its name. */
export function AnswerImage({ src, alt }: { readonly src: string; readonly alt: string }) {
  if (!src)
    return (
      <span data-find-skip="" className="text-muted-foreground">
        Картинка недоступна
      </span>
    );
  return (
    <span className="answer-picture">
      <Picture aria-hidden="true" size="1em" />
      {alt || 'Картинка'}
    </span>
  );
}
