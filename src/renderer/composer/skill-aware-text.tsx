import { type MouseEvent, useMemo } from 'react';
import { Hint } from '../kit/tooltip.tsx';
import { type ComposerSkill, splitSkillText } from '../skills/skill-mentions.ts';

interface SkillAwareTextProps {
  readonly text: string;
  readonly skills: readonly ComposerSkill[];
  /** Is told the end of a mention that is pressed. */
  readonly onCaret?: (offset: number) => void;
}

/** A person's text, whose mentions of skills stand out. It takes exactly the room of the plain text. */
export function SkillAwareText({ text, skills, onCaret }: SkillAwareTextProps) {
  const pieces = useMemo(() => {
    const names = skills.map(({ name }) => name);
    return splitSkillText(text, names);
  }, [text, skills]);
  return pieces.map((piece) =>
    piece.kind === 'text' ? (
      piece.value
    ) : (
      <SkillToken
        key={piece.end}
        value={piece.value}
        description={skills.find(({ name }) => name === piece.name)?.description ?? null}
        {...(onCaret && { onPress: () => onCaret(piece.end) })}
      />
    ),
  );
}

/** Neither padding nor border: the letters must not move. */
const TOKEN_CLASS =
  'cursor-default rounded-[0.3em] box-decoration-clone bg-primary/15 text-foreground transition-colors hover:bg-primary/25';

interface SkillTokenProps {
  readonly value: string;
  readonly description: string | null;
  readonly onPress?: () => void;
}

function SkillToken({ value, description, onPress }: SkillTokenProps) {
  const press = (event: MouseEvent) => {
    // The field under it keeps the focus.
    event.preventDefault();
    onPress?.();
  };
  const token = (
    <span
      data-skill-token=""
      className={onPress ? `pointer-events-auto ${TOKEN_CLASS}` : TOKEN_CLASS}
      {...(onPress && { onMouseDown: press })}
    >
      {value}
    </span>
  );
  if (!description) return token;
  return <Hint text={description}>{token}</Hint>;
}
