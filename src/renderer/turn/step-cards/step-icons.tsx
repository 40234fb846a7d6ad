/*
 * Maps step statuses, answer signs and sites to small icons of one visual size. They are hidden
 * from screen readers, so the meaning has to be in the text beside them. Statuses and signs are
 * looked up in tables, while a site gets a letter on a tile whose colour is computed from its
 * name.
 */
import ArrowRight from 'lucide-react/icons/arrow-right';
import Check from 'lucide-react/icons/check';
import CircleAlert from 'lucide-react/icons/circle-alert';
import CircleDashed from 'lucide-react/icons/circle-dashed';
import CircleSlash from 'lucide-react/icons/circle-slash';
import Globe from 'lucide-react/icons/globe';
import Hourglass from 'lucide-react/icons/hourglass';
import UserRound from 'lucide-react/icons/user-round';
import Wrench from 'lucide-react/icons/wrench';
import type { AnswerSign } from '../steps/marked-lines.ts';
import type { StepStatus } from '../steps/wording/tool-wording.ts';

const SIZE = 15;
const CALM = 'shrink-0 text-muted-foreground';
const ALARMING = 'shrink-0 text-destructive';

/**
 * The satisfies check makes a new status a compile error until it has an icon here.
 */
const STATUS_ICONS = {
  'failed-continued': CircleAlert,
  'failed-final': CircleAlert,
  cancelled: CircleSlash,
  waiting: Hourglass,
  running: Wrench,
  done: Check,
} satisfies Record<StepStatus, typeof Check>;

const SIGN_ICONS = {
  done: Check,
  failed: CircleAlert,
  nothing: CircleDashed,
  undone: CircleDashed,
  person: UserRound,
  opened: ArrowRight,
} satisfies Record<AnswerSign, typeof Check>;

/** A calm one is muted whatever it tells. */
export function StatusIcon({ status, calm = false }: { status: StepStatus; calm?: boolean }) {
  const Icon = STATUS_ICONS[status];
  // The colour follows the icon, so both failed statuses turn alarming without being named; giving
  // another status the same icon would alarm too.
  return <Icon aria-hidden="true" size={SIZE} className={Icon === CircleAlert && !calm ? ALARMING : CALM} />;
}

export function SignIcon({ sign }: { sign: AnswerSign }) {
  const Icon = SIGN_ICONS[sign];
  return (
    <Icon aria-hidden="true" data-answer-sign={sign} size={SIZE} className={sign === 'failed' ? ALARMING : CALM} />
  );
}

/** A letter in the site's colour: the page may load no pictures of sites. */
export function SiteIcon({ site }: { site: string | null }) {
  // Without a site there is no letter to show, so a globe takes its place.
  if (site === null) return <Globe aria-hidden="true" size={SIZE} className={CALM} />;
  return (
    <span
      aria-hidden="true"
      data-site-icon={site}
      className={`flex size-4 shrink-0 items-center justify-center rounded-[0.25rem] text-[0.625rem] leading-none font-semibold text-tile-foreground uppercase ${tileColor(site)}`}
    >
      {[...site][0]}
    </span>
  );
}

/**
 * The order matters: moving, adding or removing an entry changes the colour of sites already seen.
 */
const TILE_COLORS = [
  'bg-tile-sky',
  'bg-tile-blue',
  'bg-tile-orange',
  'bg-tile-emerald',
  'bg-tile-violet',
  'bg-tile-rose',
] as const;

/** The same site always has the same colour. */
function tileColor(site: string): string {
  let hash = 0;
  // The unsigned shift keeps the hash from going negative, which would make the index miss the
  // table. For "ab" it goes 97, then 97 * 31 + 98 = 3105, and 3105 % 6 = 3 picks emerald.
  for (const sign of site) hash = (Math.imul(hash, 31) + sign.codePointAt(0)!) >>> 0;
  return TILE_COLORS[hash % TILE_COLORS.length]!;
}
