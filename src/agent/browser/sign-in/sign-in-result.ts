import { pause } from "#common/pause.ts";
import type { SignInState } from "../../in-page/sign-in/read-sign-in-state.ts";
import type { AgentTab, DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { ownerHasBrowser } from "./sign-in-hand.ts";

export type SignInResult =
  | { kind: "signed-in" }
  /** A code, an approval or a test for humans: the owner goes on. */
  | { kind: "owner" }
  /** In the site's words, if it gave any. */
  | { kind: "refused"; reason: string }
  /** It was broken off, mostly before anything was sent. */
  | { kind: "stuck"; reason: string }
  /** Its forms with a password are there for something else. */
  | { kind: "unfit"; reason: string }
  | { kind: "unclear" };

const longestAnswerMs = 8000;
/** For a page that is still at work on it. */
const longestWorkMs = 25_000;

/** Null while the page can't be read, as between two pages. */
export async function readState(agent: DockedBrowserAgent, frame: FrameWay): Promise<SignInState | null> {
  const read = await callInPage(agent, "readSignInState", [], { timeoutMs: 1500, frame });
  // A frame goes when it has signed somebody in.
  return (read.ok && read.value) || (frame.length > 0 ? readState(agent, []) : null);
}

/** Where a form was filled in. */
interface SentForm {
  isInChrome: boolean;
  /** The docked tab that holds it. */
  tab: AgentTab | undefined;
  frame: FrameWay;
  /** The page before anything was filled in. */
  before: SignInState | null;
}

/** Watches the page until it shows what has become of the sign-in. */
export async function awaitSignInResult(
  agent: DockedBrowserAgent,
  { isInChrome, tab, frame, before }: SentForm,
  signal: AbortSignal,
): Promise<SignInResult> {
  const startedAt = performance.now();
  let last: SignInResult = { kind: "unclear" };
  let isAtWork = false;
  while (performance.now() - startedAt < (isAtWork ? longestWorkMs : longestAnswerMs)) {
    await pause(400);
    await agent.waitForNetworkAndDomIdle();
    signal.throwIfAborted();
    // Whatever is in front from now on says nothing of this sign-in.
    if (agent.controlMode === "user") return { kind: "stuck", reason: ownerHasBrowser };
    if (isInChrome !== (agent.viewMode === "chrome")) return { kind: "stuck", reason: "Its browser was closed." };
    if (!isInChrome && !agent.tabs.some(({ id }) => id === tab?.id)) {
      // A window that was opened for the sign-in closes when it has worked.
      return tab?.adopt ? { kind: "signed-in" } : { kind: "stuck", reason: "Its tab was closed." };
    }
    if (agent.isWebviewChallengeScreen()) return { kind: "owner" };
    const state = await readState(agent, frame);
    isAtWork = state?.isAtWork ?? true;
    const result: SignInResult = state ? judgeSignIn(state, before?.refusal ?? "") : last;
    // Pages on their way show all kinds of things for a moment.
    if (result.kind !== "unclear" && result.kind === last.kind) return result;
    last = result;
  }
  return last;
}

const plainRefusal = new RegExp(
  "\\b(?:wrong|incorrect|invalid) (?:\\S+ (?:and|or) )?(?:password|credentials?|(?:user ?)?name|e-?mail|log-?in|sign-?in|account)|"
    + "\\byour account (?:has been|is|was) (?:\\w+ )?(?:blocked|disabled|locked|suspended)|\\btoo many .{0,30}attempts",
  "i",
);

export function judgeSignIn(state: SignInState, earlierRefusal: string): SignInResult {
  const { isSameForm, hasPasswordField, needsOwner, refusal, httpStatus } = state;
  if (needsOwner) return { kind: "owner" };
  if (isSameForm) return refusal && refusal !== earlierRefusal ? { kind: "refused", reason: refusal } : { kind: "unclear" };
  // The form has come back, or the site has answered with an error.
  if (hasPasswordField || httpStatus >= 400 || plainRefusal.test(refusal)) return { kind: "refused", reason: refusal };
  return { kind: "signed-in" };
}
