import { isHumanCheck } from "#common/net/challenge-wall.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { signInWords } from "#common/text/sign-in-words.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { aimToKeep, impersonalWords, stemOf } from "#knowledge/playbooks/impersonal-words.ts";
import { keepStepsApart, promoteRouteCandidate, recordRouteCandidateStep } from "#knowledge/playbooks/route-candidates.ts";
import { namePlaceholder } from "#knowledge/sites/learned-text.ts";
import { parseSiteUrl } from "#knowledge/sites/site-address.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf } from "#projects/hub/project-records.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import type { LearningMethods } from "../session-memory-contract.ts";
import { publishLearned } from "./publish-learned.ts";

const confirmationSignal = "url_progressed";

/** Signing in, consent and passwords. Addresses write their blanks in many ways. */
const neverLearned = phrasePattern(
  signInWords.signIn, signInWords.password, "(?:log|sign)[\\s-]*in", "sign[\\s-]*up", "o?auth", "checkpoint", "two[\\s-]*step verification", "two[\\s-]*factor", "2fa", "otp",
  "verification code", "security check",
  "captcha", "turnstile", "arkose", "funcaptcha", "hcaptcha", "recaptcha",
  "cookie policy", "cookie consent", "manage cookies", "allow all cookies", "accept cookies", "privacy/consent", "passwd",
  "anmeldung", "registrieren", "bestätigungscode", "(?:cookies|alle|alles) (?:akzeptieren|zulassen|ablehnen)",
  "accepter (?:tout|les cookies)", "aceptar (?:todo|todas|cookies)", "accetta (?:tutto|tutti|i cookie)", "(?:alles|cookies) accepteren",
);

export function makeDemonstratedSteps(agent: DockedBrowserAgent): Pick<LearningMethods, "recordUserDemonstratedStep"> {
  return {
    recordUserDemonstratedStep({ action, url: given, leadsTo, pageTitle, label = "", cssSelector = "" }) {
      try {
        const url = given || agent.currentUrl;
        const title = pageTitle || agent.currentTitle;
        if (!url || url === "about:blank" || agent.isWebviewChallengeScreen()) return;
        const signs = [url, title, label, cssSelector].join(" ").replaceAll("_", " ");
        if (neverLearned.test(signs) || isHumanCheck(signs)) return;
        const isTyping = action === "type";
        const end = leadsTo || url;
        const field = (label || "input").replace(/ -> \{\{user_input\}\}$/i, "").trim();
        const aim = isTyping ? { exactText: field } : aimToKeep(label, url, end, "", projectHub.getState().projects.map(companyNameOf));
        const known = `${aim.exactText} ${parseSiteUrl(end).urlPathPattern}`;
        // His last task may be long over: who has had a draft deleted, and then looks at his orders, deletes none.
        const isSaidHere = (word: string) => wordsIn(known).some((other) => stemOf(other) === stemOf(word));
        keepStepsApart(agent.taskMemory);
        const project = projectHub.getActiveProject();
        recordRouteCandidateStep({
          url,
          learnedFor: project ? companyIdentityOf(project).companyDisplayName : "",
          intentSummary: [agent.lastUserPromptText, title].map((text) => impersonalWords(text, known).filter(isSaidHere).join(" ")).find(Boolean)
            || "Human Demonstrated Workflow",
          action,
          ...aim,
          ...(aim.exactText !== namePlaceholder && { cssSelector }),
          description: `Human demonstrated: ${isTyping ? "type {{user_input}} into" : "click"} "${aim.exactText || cssSelector}"`,
        });
        const playbook = promoteRouteCandidate(url, confirmationSignal);
        if (playbook) publishLearned(playbook, confirmationSignal, end, cssSelector);
      } catch {
        // The owner must not notice that something could not be learned.
      }
    },
  };
}
