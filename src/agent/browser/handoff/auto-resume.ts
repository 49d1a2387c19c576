/*
 * Decides whether the browser may go back from the owner to the agent without his click. The
 * checks run from the strongest hindrance to the weakest: a challenge frame, then a visible field
 * or consent button, then missing progress, then busy hands. The first that holds keeps the stage
 * and gives its reason. It keeps no state and reads no clock, so the caller has to bring the idle
 * time and a fresh probe.
 */
import { hostOf, parseAddress } from "#common/net/address.ts";

export type HandoffStage = "AGENT_ACTIVE" | "HUMAN_CONTROL" | "SETTLING";

/** What the page shows while the owner has control. */
export interface AuthInputProbe {
  url: string;
  hasVisiblePasswordInput: boolean;
  hasVisibleOtpOrMfaInput: boolean;
  hasVisibleConsentButton: boolean;
  /** Since the owner took control. */
  navigatedAfterTakeover: boolean;
}

/** The further signs are more exact; where they are missing, the plain ones decide. */
export interface HandoffProbe extends AuthInputProbe {
  activeChallengeIframeCount?: number;
  frameUrls?: readonly string[];
  handoffEnteredPath?: string;
  currentPath?: string;
  authCookieMutatedSinceHandoff?: boolean;
  changedCookieNames?: readonly string[];
  cookiesChanged?: boolean;
}

export interface AutoResumeDecision {
  canAutoResume: boolean;
  nextStage: HandoffStage;
  reason: string;
}

/**
 * Also the idle time that a handback by click is recorded with.
 */
export const idleFloorMs = 2500;

/** Whether the agent may go on by itself: the sign-in is through, and the owner's hands rest. */
export function evaluateAutoResume({
  stage,
  systemIdleMs,
  probe,
  minIdleMs = idleFloorMs,
}: {
  stage: HandoffStage;
  systemIdleMs: number;
  probe: HandoffProbe;
  minIdleMs?: number;
}): AutoResumeDecision {
  const stay = (reason: string): AutoResumeDecision => ({ canAutoResume: false, nextStage: stage, reason });
  if (stage !== "HUMAN_CONTROL") return stay(`Stage is ${stage}`);
  // A given count wins, even 0; the frame addresses are looked at only where it is missing.
  const frames = probe.activeChallengeIframeCount ?? probe.frameUrls?.filter(isChallengeFrame).length ?? 0;
  if (frames > 0) return stay(`Active cross-origin challenge/MFA iframe detected (${frames}) — staying locked in HUMAN_CONTROL.`);
  if (showsAuthInput(probe)) {
    return stay('Visible password/OTP/MFA/consent input detected — waiting for 1-click "Done — Hand Back".');
  }
  // One of the two signs is enough: a sign-in in a dialog changes no address, and one that goes to
  // another page may show no new cookie.
  if (!hasNavigated(probe) && !hasSignedIn(probe)) {
    return stay("No verified navigation away from challenge path or auth-session cookie change yet (ignoring tracker cookies).");
  }
  // A caller can lengthen the wait but not shorten it: 10 gives 2500, 4000 gives 4000.
  const thresholdMs = Math.max(idleFloorMs, minIdleMs);
  if (systemIdleMs < thresholdMs) {
    return stay(`User input active (${Math.round(systemIdleMs)}ms < ${thresholdMs}ms idle threshold).`);
  }
  return {
    canAutoResume: true,
    nextStage: "SETTLING",
    reason: "Auth/consent inputs & OOPIF challenges cleared, auth progressed & physical input idle >= 2,500ms — entering SETTLING.",
  };
}

export function showsAuthInput(page: Omit<AuthInputProbe, "navigatedAfterTakeover">): boolean {
  return page.hasVisiblePasswordInput || page.hasVisibleOtpOrMfaInput || page.hasVisibleConsentButton;
}

function hasNavigated({ handoffEnteredPath, currentPath, navigatedAfterTakeover }: HandoffProbe): boolean {
  // Two known paths outweigh the flag: "/login" and "/login" give false even if
  // `navigatedAfterTakeover` is true. An empty path counts as unknown.
  return handoffEnteredPath && currentPath ? handoffEnteredPath !== currentPath : navigatedAfterTakeover;
}

function hasSignedIn({ authCookieMutatedSinceHandoff, changedCookieNames, cookiesChanged = false }: HandoffProbe): boolean {
  // Falls through only where a sign is missing, not where it is false. An empty
  // `changedCookieNames` thus gives false, and `cookiesChanged` isn't asked.
  return authCookieMutatedSinceHandoff ?? changedCookieNames?.some(isSessionCookie) ?? cookiesChanged;
}

const challengeSites = [
  "challenges.cloudflare.com", "hcaptcha.com", "arkoselabs.com", "funcaptcha.com", "captcha-delivery.com", "duosecurity.com",
];
/**
 * Tested against the path alone, whatever host serves the frame.
 */
const recaptchaBox = /^\/recaptcha\/(?:api2|enterprise)\/anchor$/;

function isChallengeFrame(url: string): boolean {
  const address = parseAddress(url);
  // Many pages keep an invisible one that never asks anything.
  if (!address || /\bsize=invisible\b/.test(address.search + address.hash)) return false;
  const host = hostOf(address);
  // The dot keeps lookalikes out: "newassets.hcaptcha.com" counts, "myhcaptcha.com" doesn't.
  return recaptchaBox.test(address.pathname) || challengeSites.some((site) => host === site || host.endsWith(`.${site}`));
}

const sessionCookie = /sess|sid$|auth|token|jwt|log(?:ged)?[-_]?in|sso|^c_user$|^xs$/i;
/** Those of the trackers and form guards whose names look like a sign-in's. */
const otherCookie = /^_(?:hj|uet|ga|fb)|^amp|^ab\.storage|intercom|[cx]srf|anonym|visitor|analytics/i;

function isSessionCookie(name: string): boolean {
  // "PHPSESSID" passes by its "sess". "_hjSession_1" has that too, but its "_hj" at the start
  // rules it out.
  return sessionCookie.test(name) && !otherCookie.test(name);
}
