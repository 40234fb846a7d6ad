const SMALL_UP_TO = 32;

const PATHS = {
  regular: 'M24 24H232V232H24ZM58 152V172H198V152Z',
  small: 'M8 8H248V248H8ZM50 150V180H206V150Z',
};

export function OrvantaMark({ size, className }: { size: number; className?: string }) {
  return (
    <svg
      aria-hidden="true"
      data-orvanta-mark
      width={size}
      height={size}
      viewBox="0 0 256 256"
      className={className}
      fill="var(--primary)"
      fillRule="evenodd"
    >
      <path d={size > SMALL_UP_TO ? PATHS.regular : PATHS.small} />
    </svg>
  );
}
