import { FRONT_MATTER_FENCE, locateFrontMatter, parseFrontMatter } from '../../../contract/skill-front-matter.ts';

const isFence = (line: string | undefined) => line !== undefined && FRONT_MATTER_FENCE.test(line.replace(/\r$/, ''));

/** What a skill's file says of itself, and the rest of it. */
export function splitSkillFrontMatter(skillMd: string): {
  readonly fields: ReadonlyMap<string, string>;
  readonly body: string;
} {
  const located = locateFrontMatter(skillMd);
  if (!located) return { fields: new Map(), body: skillMd };
  const body = located.lines.slice(located.closing + 1).join('\n');
  return {
    fields: parseFrontMatter(skillMd) ?? new Map(),
    body: body.replaceAll('\r\n', '\n').replace(/^\n+/, ''),
  };
}

const NAME_LINE = /^(name:[ \t]*(['"]?))[^'"]*?(['"]?\r?)$/;

/** Changes the name and nothing else; a name line that it can't change for sure stays as it is. */
export function renameSkillFrontMatter(skillMd: string, name: string): string {
  const mark = skillMd.startsWith('\uFEFF') ? '\uFEFF' : '';
  const lines = skillMd.slice(mark.length).split('\n');
  if (!isFence(lines[0])) return skillMd;
  const closing = lines.findIndex((line, index) => index > 0 && isFence(line));
  const end = closing === -1 ? lines.length : closing;
  const at = lines.findLastIndex((line, index) => index > 0 && index < end && NAME_LINE.test(line));
  if (at === -1) return skillMd;
  lines[at] = lines[at]!.replace(NAME_LINE, (_line, start: string, _quote, rest: string) => start + name + rest);
  return mark + lines.join('\n');
}
