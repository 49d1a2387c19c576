import { hasSameAccounts, isAtSavedPlace } from "#common/net/public-site.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { isCopiedKey } from "../../page/copied-text.ts";
import { isForSecret } from "./element-guards.ts";
import { foreignTargetOf } from "./sign-in-form.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { holdsSecret, isMeantFor } from "./told-words.ts";
import { wantedAddress } from "./wanted-address.ts";

/** A saved or typed secret leaves its own site only with the owner's word, each time. */
export function checkSecrets(action: AgentAction, facts: StepFacts): Objection | null {
  const { currentUrl, element, ownersChat, wordOrigins, typedText, pasted, savedSecret } = facts;
  const place = hostOf(currentUrl);
  if (pasted && !hasSameAccounts(pasted.url, currentUrl)) {
    return { kind: "ask", reason: `This pastes ${isCopiedKey(pasted) ? "the key" : `"${pasted.text}"`}, copied on ${hostOf(pasted.url)}, into a field on ${place}.` };
  }
  const target = foreignTargetOf(action, facts);
  // Once it is typed, the page's scripts can read it.
  if (target) return { kind: "ask", reason: `This would send your saved sign-in for ${hostOf(facts.signInAddress)} to another site: ${hostOf(target)}.` };
  if (savedSecret) {
    // Visitors write into the pages of many sites, and read what others write there: only a password field is safe from them.
    const isAtHome = isAtSavedPlace(savedSecret.url, currentUrl) && element.isPasswordField;
    const secret = `the saved secret of "${savedSecret.siteName}" (${hostOf(savedSecret.url) || "saved for no site"})`;
    if (action.tool === "inject_vault_secret_to_env") return { kind: "ask", reason: `This writes ${secret} into the project's files, where its programs can read it.` };
    return isAtHome ? null : { kind: "ask", reason: `This types ${secret} on ${place}.` };
  }
  if (typedText) {
    if (holdsSecret(typedText, currentUrl, wordOrigins) && !isMeantFor(typedText, currentUrl, ownersChat)) return { kind: "ask", reason: "This text holds a secret that belongs elsewhere." };
    return isForSecret(action, element) && !isNamedIn(ownersChat, typedText.trim()) ? { kind: "ask", reason: "You have not named this secret." } : null;
  }
  // What stays in the project isn't told to anybody.
  if (factsOfTool(action.tool)?.reach === "code") return null;
  const { tool: _tool, ...parameters } = action;
  const text = Object.values(parameters).map(parameterText).join("\n");
  return holdsSecret(text, wantedAddress(action), wordOrigins) ? { kind: "ask", reason: "This takes along a secret that belongs elsewhere." } : null;
}

/** "482 913" is 482913. */
function isNamedIn(ownersChat: string, text: string): boolean {
  return [ownersChat, ownersChat.replace(/(?<=\d)[ -](?=\d)/g, "")].some((said) => said.includes(text));
}

function hostOf(url: string): string {
  return URL.parse(url)?.host || url;
}
