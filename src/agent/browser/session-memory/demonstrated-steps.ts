import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { promoteRouteCandidate, recordRouteCandidateStep } from "#knowledge/playbooks/route-candidates.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { publishLearned } from "./publish-learned.ts";
import type { LearningMethods } from "./session-memory-contract.ts";

const confirmationSignal = "url_progressed";
/** By then the page has gone where the step led. */
const publishDelayMs = 450;

/** Signing in, proving to be human, consent and passwords. Addresses write their blanks in many ways. */
const neverLearned = phrasePattern(
  "(?:log|sign)[\\s-]*in", "sign[\\s-]*up", "o?auth", "checkpoint", "two[\\s-]*step verification", "two[\\s-]*factor", "2fa", "otp",
  "verification code", "security check", "prove you are (?:a )?human", "confirm you're human", "verify you are human",
  "captcha", "turnstile", "arkose", "funcaptcha", "hcaptcha", "recaptcha",
  "cookie policy", "cookie consent", "manage cookies", "allow all cookies", "accept cookies", "privacy/consent", "password", "passwd",
);

export function makeDemonstratedSteps(agent: DockedBrowserAgent): Pick<LearningMethods, "recordUserDemonstratedStep"> {
  return {
    recordUserDemonstratedStep({ action, url: given, pageTitle, label = "", cssSelector = "" }) {
      try {
        const url = given || agent.currentUrl;
        const title = pageTitle || agent.currentTitle;
        if (!url || url === "about:blank" || agent.isWebviewChallengeScreen()) return;
        if (neverLearned.test([url, title, label, cssSelector].join(" ").replaceAll("_", " "))) return;
        const isTyping = action === "type";
        const exactText = isTyping ? (label || "input").replace(/ -> \{\{user_input\}\}$/i, "").trim() : label;
        const target = exactText || cssSelector || (isTyping ? "input" : "");
        recordRouteCandidateStep({
          url,
          intentSummary: hideSpokenSecrets(agent.lastUserPromptText) || title || "Human Demonstrated Workflow",
          action,
          cssSelector,
          exactText,
          description: `Human demonstrated: ${isTyping ? "type {{user_input}} into" : "click"} "${target}"`,
        });
        const playbook = promoteRouteCandidate(url, confirmationSignal);
        if (!playbook) return;
        setTimeout(() => publishLearned(playbook, confirmationSignal, agent.currentUrl, cssSelector), publishDelayMs);
      } catch {
        // The owner must not notice that something could not be learned.
      }
    },
  };
}
