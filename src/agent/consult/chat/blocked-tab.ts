import { isSignInPage } from "#common/net/sign-in-address.ts";

type WebAiTabBlock = { blocked: false } | { blocked: true; reason: "signed_out" | "usage_limit"; detail: string };

const usageLimit = new RegExp(
  "you(?:['’]ve|\\s+have)\\s+reached\\s+(?:your\\s+)?(?:usage|message|chat|pro)\\s+limit"
    + "|usage\\s+limit\\s+reached|daily\\s+limit\\s+reached|out\\s+of\\s+free\\s+messages|upgrade\\s+to\\s+google\\s+ai\\s+pro\\s+to\\s+continue"
    + "|(?:\\d+-hour|session|weekly|message)\\s+limit\\s+reached"
    // "… your limit for GPT-5": another model of theirs still answers.
    + "|you(?:['’]ve|\\s+have)\\s+(?:hit|reached)\\s+your\\s+(?:(?:usage|message|session|weekly|daily)\\s+)?limit(?!s?\\s+(?:for|of|on|with)\\b)",
  "i",
);
const signInWall = /\b(?:sign\s+in\s+to\s+(?:gemini|continue)|log\s+in\s+to\s+continue)\b/i;
/** Further down, the words may belong to a conversation. */
const longestWall = 1200;

/** Whether a chat page can't answer: nobody is signed in, or the account has used up its share. */
export function detectBlockedWebAiTab(pageText: string, address: string): WebAiTabBlock {
  if (isSignInPage(address)) {
    return { blocked: true, reason: "signed_out", detail: `Web-AI tab is on an authentication screen (${address}).` };
  }
  const limit = usageLimit.exec(pageText)?.[0];
  if (limit) return { blocked: true, reason: "usage_limit", detail: `Web-AI usage cap detected ("${limit}").` };
  return signInWall.test(pageText.slice(0, longestWall))
    ? { blocked: true, reason: "signed_out", detail: "Web-AI page indicates user is signed out." }
    : { blocked: false };
}
