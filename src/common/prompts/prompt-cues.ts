import { phrasePattern } from "../text/phrase-pattern.ts";

/** What opens programs. "Save the key" may be about the one to the back door. */
export const programKeys = ["(?:api|secret|site)[-_\\s]*keys?", "access[-_\\s]*tokens?", "(?:webhook|signing|client)[-_\\s]*secrets?"];
const keySetup = phrasePattern(
  ...programKeys, "integration\\s*vault",
  "(?:paste|register|configure|install|update|add|save|enter|check|verify|rotate|set(?:[-_]|\\s*)up) (?:(?:the|my|all) )?"
    // Not "key figures"
    + "(?:(?:api|secret|site|webhook|provider|integration) )?keys?(?! \\w{3,}s(?!\\w))",
  "save (?:ai|maps|payments|email|sms|integrations?) config(?:uration)?",
);
const keyPagePath = /\/(?:settings|integrations|api[-_]?keys|credentials|webhooks)(?![\w-])/i;

/** The task is about API keys and the like, not about signing in. */
export function isKeySetupGoal(goal: string): boolean {
  return keySetup.test(goal) || keyPagePath.test(goal);
}

const readOnlyCue = phrasePattern(
  "read(?:-|\\s*)only", "(?:do not|don't) (?:delete|modify|create|change|edit|write|paste|save|touch|update)",
  "just (?:check|look|inspect|list|audit|report)", "report back only",
  "without (?:modifying|changing|deleting|editing|saving)",
);
const writeRequest = phrasePattern(
  "(?:paste|inject|install|register|configure|save) (?:(?:the|my|this|these) )?"
    + "(?:(?:api|secret|site|maps|gemini|turnstile) )?keys?",
  "create (?:a )?(?:new )?(?:api|server|browser|secret) key",
  "save (?:in|into|to) (?:admin/)?settings",
  "click [\"“”\\x27‘’`*]*(?:save|apply|submit|update|publish|enable)",
  "(?:enable|check|select|add|toggle|update|edit|fix|modify|restrict)(?:\\W+\\w+){0,5}\\W+"
    + "(?:apis?|restrictions?|keys?|settings?|permissions?|widget|checkbox(?:es)?)",
  "save (?:changes|it|the key|settings)",
);
const negatedClause = /\b(?:do\s+not|don['’]?t|never|without)\b[^.!?;\r\n]{0,140}/gi;

/** The task changes nothing: the goal says so and asks for no change beside that. */
export function isReadOnlyIntent(goal: string): boolean {
  return readOnlyCue.test(goal) && !writeRequest.test(withoutNegatedClauses(goal));
}

/** What the owner does want, without what he doesn't. */
export function withoutNegatedClauses(text: string): string {
  return text.replace(negatedClause, " ");
}
