/*
 * Answers GET with the current skill search policy as JSON, and any other method with 405 without
 * consulting it.
 */
import { answerJson, type Route } from '../../loopback/loopback-endpoint.ts';
import type { SkillSearchPolicy } from './skill-search-policy.ts';

export function createSkillsRoute(policy: SkillSearchPolicy): Route {
  return {
    async handle({ method }, response) {
      if (method === 'GET') answerJson(response, 200, await policy.current());
      else answerJson(response, 405);
    },
  };
}
