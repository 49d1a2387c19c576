import { hostOf, parseAddress } from "#common/net/address.ts";
import { isSignInPage } from "#common/net/sign-in-address.ts";
import { isAuthOrChallengeWall } from "#knowledge/sites/auth-wall.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import { showsAuthInput } from "./auto-resume.ts";
import { humanControlHandoff as handoff, settleMs, type HandoffSnapshot } from "./human-control-handoff.ts";
import { readAuthInputs } from "./read-auth-inputs.ts";

const lookEveryMs = 1000;

interface Takeover {
  at: number;
  place: string;
  /** Where one was seen first; null before. */
  signInTab: string | null;
  /** Names of those that the page had then: a sign-in in a dialog leaves the address as it is. */
  cookies: Set<string> | null;
}

/**
 * Gives the agent the browser back when the owner says so, or once he is through with a sign-in and his hands rest.
 * Gives back what ends that.
 */
export function startHandoffWatch(agent: DockedBrowserAgent): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let takeover: Takeover = { at: 0, place: "", signInTab: null, cookies: null };
  let lastInputAt = 0;

  const end = new AbortController();
  const noteInput = () => {
    lastInputAt = Date.now();
  };
  for (const type of ["pointermove", "pointerdown", "wheel", "keydown"]) {
    addEventListener(type, noteInput, { capture: true, passive: true, signal: end.signal });
  }
  end.signal.addEventListener("abort", handoff.subscribe(follow));
  end.signal.addEventListener("abort", () => clearTimeout(timer));
  return () => end.abort();

  function follow({ stage, enteredHumanAt }: HandoffSnapshot): void {
    clearTimeout(timer);
    if (stage === "AGENT_ACTIVE") agent.setControlMode("agent");
    else if (stage === "SETTLING") timer = setTimeout(() => handoff.completeSettlingImmediately(), settleMs);
    else {
      if (enteredHumanAt !== takeover.at) takeover = { at: enteredHumanAt ?? 0, place: placeOf(agent.currentUrl), signInTab: null, cookies: null };
      lookLater();
    }
  }

  function lookLater(): void {
    timer = setTimeout(() => void look(), lookEveryMs);
  }

  async function look(): Promise<void> {
    // In Chrome's own window the owner's hands aren't seen.
    if (agent.viewMode === "chrome") return lookLater();
    const tabId = agent.activeTabId;
    // He reads the code for it in his mailbox.
    if (tabId !== takeover.signInTab && agent.tabs.some(({ id }) => id === takeover.signInTab)) return lookLater();
    if (agent.isWebviewChallengeScreen()) {
      // Such a page gets no script.
      takeover.signInTab ??= tabId;
      return lookLater();
    }
    const before = handoff.getSnapshot();
    const read = await callInPage(agent, readAuthInputs, []);
    if (end.signal.aborted || handoff.getSnapshot() !== before) return;
    const inputs = read.ok && agent.activeTabId === tabId ? read.value : undefined;
    if (inputs && showsAuthInput(inputs)) takeover.signInTab ??= tabId;
    takeover.cookies ??= inputs ? new Set(inputs.cookieNames) : null;
    // Whoever took the browser to look around keeps it until he hands it back.
    if (!inputs || takeover.signInTab === null) return lookLater();
    const currentPath = placeOf(inputs.url);
    // A nod on his phone and his consent are steps of it as well, whatever language they are asked for in. Behind it, a query often tells where he came from.
    const url = inputs.url.replace(/[?#].*$/s, "");
    const isAtNextStep = currentPath !== takeover.place && (isSignInPage(url) || isAuthOrChallengeWall({ url }));
    if (isAtNextStep) return lookLater();
    const probe = {
      ...inputs,
      handoffEnteredPath: takeover.place,
      currentPath,
      navigatedAfterTakeover: currentPath !== takeover.place,
      changedCookieNames: inputs.cookieNames.filter((name) => !takeover.cookies?.has(name)),
    };
    handoff.tickAutoResumeCheck(Date.now() - lastInputAt, probe);
  }
}

/** The path together with its host: a sign-in often ends on another one. */
function placeOf(url: string): string {
  const address = parseAddress(url);
  return address ? hostOf(address) + address.pathname : "";
}
