import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { pause } from "#common/pause.ts";
import type { SignInForm } from "../../in-page/sign-in/find-sign-in-form.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { chooseForm } from "./choose-form.ts";
import { fillField } from "./fill-field.ts";
import { findFramesOf, hesitate, ownerHasBrowser, pressControl } from "./sign-in-hand.ts";
import type { MayFillIn } from "./sign-in-contract.ts";
import { awaitSignInResult, readState, type SignInResult } from "./sign-in-result.ts";

const longestPasswordWait = 14;
const mostPasswordSwitches = 2;
/** Slow pages show no form for a while. */
const longestDrawingMs = 15_000;
/** Counted from the page's beginning. Some ask their server who is there before they show anything. */
const youngMs = 8000;

const noForm: SignInForm = {
  hasUserField: false, needsUserName: false, hasPasswordField: false, formCount: 0, hasRepeatField: false, hasSubmit: false, canUsePassword: false, canOpenForm: false, isUnbuilt: false,
};

/** Signs in at the page in front, in one screen or several. Null when it has no form to sign in with. */
export async function signIn(agent: DockedBrowserAgent, entry: VaultEntry, signal: AbortSignal, mayFillIn: MayFillIn = async () => null): Promise<SignInResult | null> {
  let frame: FrameWay = [];
  let isUnfit = false;
  let form = await look();
  const latest = performance.now() + longestDrawingMs;
  for (let looks = 1; !isThere(form) && !form.canOpenForm && (looks === 1 || (performance.now() < latest && (form.isUnbuilt || (await isYoung())))); looks += 1) {
    await agent.waitForNetworkAndDomIdle();
    form = await look();
  }
  if (form.canOpenForm) {
    await pressControl(agent, "opener", "Signing In...", signal, frame);
    // The form may come in a window of its own, which is then the tab in front.
    await agent.waitForNetworkAndDomIdle();
    form = await look();
  }
  const before = await readState(agent, frame);
  if (!isThere(form)) return before?.needsOwner ? { kind: "owner" } : null;

  const isInChrome = agent.viewMode === "chrome";
  const tab = agent.tabs.find(({ id }) => id === agent.activeTabId);
  const problem = form.hasPasswordField ? await enterPassword() : (await enterUserName()) ?? (await awaitPassword());
  return problem === null ? awaitSignInResult(agent, { isInChrome, tab, frame, before }, signal) : { kind: isUnfit ? "unfit" : "stuck", reason: problem };

  async function isYoung(): Promise<boolean> {
    const age = await callInPage(agent, () => performance.now(), []);
    if (!age.ok || (age.value ?? youngMs) >= youngMs) return false;
    const account = await callInPage(agent, "readSignedIn", []);
    return account.ok && account.value === null;
  }

  async function look(): Promise<SignInForm> {
    const inPage = await lookIn([]);
    if (isThere(inPage)) {
      frame = [];
      return inPage;
    }
    if (frame.length === 0) await agent.refreshPageFacts();
    for (const way of await findFramesOf(agent, entry.url)) {
      const framed = await lookIn(way);
      if (!isThere(framed)) continue;
      frame = way;
      return framed;
    }
    return inPage;
  }

  async function lookIn(way: FrameWay, place = 0): Promise<SignInForm> {
    const found = await callInPage(agent, "findSignInForm", [entry.username, place], { frame: way });
    signal.throwIfAborted();
    return (found.ok && found.value) || noForm;
  }

  function fill(kind: "user" | "pass" | "repeat", submitViaEnter: boolean): Promise<string | null> {
    return fillField(agent, entry, { kind, submitViaEnter, frame }, signal);
  }

  async function submit(): Promise<string | null> {
    await hesitate(150, 120);
    return pressControl(agent, "submit", "Signing In...", signal, frame);
  }

  /** The first of several screens. Where the password is there on request, its button would rather send a code. */
  async function enterUserName(): Promise<string | null> {
    const { needsUserName, hasSubmit, canUsePassword } = form;
    const problem = needsUserName ? await fill("user", !hasSubmit && !canUsePassword) : null;
    return problem ?? (hasSubmit && !canUsePassword ? submit() : null);
  }

  async function enterPassword(): Promise<string | null> {
    const unfit = await findUnfit();
    if (unfit !== null) return unfit;
    const { needsUserName, hasRepeatField, hasSubmit } = form;
    // Some forms tick something once they know who comes.
    const problem = needsUserName ? (await fill("user", false)) ?? (await findUnfit()) : null;
    if (problem) return problem;
    await hesitate(160, 120);
    const isLast = !hasSubmit && !hasRepeatField;
    return (await fill("pass", isLast)) ?? (hasRepeatField ? await fill("repeat", !hasSubmit) : null) ?? (hasSubmit ? submit() : null);
  }

  async function findUnfit(): Promise<string | null> {
    const reason = await chooseForm(agent, { count: form.formCount, frame, mayFillIn, choose: async (place) => void (form = await lookIn(frame, place)) });
    isUnfit = reason !== null;
    return reason;
  }

  async function awaitPassword(): Promise<string | null> {
    let switches = 0;
    for (let pass = 0; pass < longestPasswordWait; pass += 1) {
      await pause(400);
      signal.throwIfAborted();
      if (agent.controlMode === "user") return ownerHasBrowser;
      if (agent.isWebviewChallengeScreen()) return null;
      form = await look();
      if (form.hasPasswordField) return enterPassword();
      if (form.canUsePassword && switches < mostPasswordSwitches) {
        switches += 1;
        await pressControl(agent, "passwordSwitch", "Choosing Password Sign-In...", signal, frame);
        await pause(450);
      }
    }
    return null;
  }
}

function isThere({ hasUserField, hasPasswordField, canUsePassword }: SignInForm): boolean {
  return hasUserField || hasPasswordField || canUsePassword;
}
