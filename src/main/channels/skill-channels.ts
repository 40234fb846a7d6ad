/*
 * Lists the chat channels for skills as rows that run in the signed-in account and pass the
 * request to its `skills`, or to `chat` for the plain list. Where a row has `takes`, the argument
 * has to fit that schema, and `otherwise` is the answer when it doesn't.
 */
import { z } from 'zod';
import { refusal } from '../../shared/result.ts';
import { anyText } from './loose-texts.ts';
import type { RequestRows } from './request-row.ts';

const INVALID_SKILL_CHOICE = refusal('Invalid skill choice');

/**
 * `satisfies` checks the rows but keeps their exact keys, so `CHAT_ROWS` can tell which channels
 * are covered.
 */
export const skillRows = {
  chatSkills: { run: ({ chat }) => chat.skills() },
  chatSkillSettings: {
    // Set off before the account is waited for; `void` drops the result, so the list doesn't
    // depend on it.
    first: ({ seating }) => void seating.lookAtBoxState(),
    run: ({ skills }) => skills.list(),
  },
  chatSkillPlacements: { run: ({ skills }) => skills.placements() },
  chatSkillBundle: {
    takes: anyText,
    otherwise: refusal('Invalid skill'),
    run: ({ skills }, name) => skills.bundleOf(name),
  },
  chatSkillBundleById: {
    takes: anyText,
    otherwise: refusal('Invalid skill'),
    run: ({ skills }, id) => skills.bundleById(id),
  },
  chatSkillFolders: { run: ({ skills }) => skills.folders() },
  chatSetSkillEnabled: {
    takes: z.object({ id: z.string(), enabled: z.boolean() }),
    otherwise: INVALID_SKILL_CHOICE,
    run: ({ skills }, choice) => skills.setEnabled(choice),
  },
  chatSetSkillsEnabled: {
    takes: z.object({ ids: z.array(z.string()), enabled: z.boolean() }),
    otherwise: INVALID_SKILL_CHOICE,
    run: ({ skills }, choice) => skills.setManyEnabled(choice),
  },
  chatApplySkills: { run: ({ skills }) => skills.apply() },
} satisfies Partial<RequestRows>;
