const SMALL_UP_TO = 32;
const REGULAR_MARK = 'M24 24H232V232H24ZM58 152V172H198V152Z';
/** Its lines stay whole where it is as small as a letter. */
export const SMALL_MARK = 'M8 8H248V248H8ZM50 150V180H206V150Z';

interface OrvantaMarkProps {
  readonly size: number;
  readonly color?: string;
  /** Another drawing, in a square of 256 units. */
  readonly path?: string;
  readonly className?: string;
}

export function OrvantaMark({
  size,
  color = 'var(--primary)',
  path = size > SMALL_UP_TO ? REGULAR_MARK : SMALL_MARK,
  className,
}: OrvantaMarkProps) {
  return (
    <svg
      aria-hidden="true"
      data-orvanta-mark
      width={size}
      height={size}
      viewBox="0 0 256 256"
      className={className}
      fill={color}
      fillRule="evenodd"
    >
      <path d={path} />
    </svg>
  );
}
