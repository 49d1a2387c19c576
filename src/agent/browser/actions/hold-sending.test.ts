// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { ExpectedSending } from "#common/operations/page-driver-operations.ts";
import { settleQuestions } from "#conversation/limits/settled-questions.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { sendingTo } from "./guards/leak-guard.ts";
import { noElement } from "./guards/step-facts.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { runWithoutSending } from "./hold-sending.ts";
import type { PressedElement } from "./read-pressed.ts";
import type { ToolStep } from "./tool-step.ts";

type Hold = Parameters<NonNullable<ShellBridge["pageHoldSending"]>>[0];

/** What the studio asks of the host and of the owner while a page that is pressed sends twice. */
async function press(sessionId: string, some: Partial<StepFacts>, element: Partial<PressedElement>, isApproved = false, paths = ["/companies/45", "/entries"]) {
  const asked: string[] = [];
  const holds: Hold[] = [];
  const answers: (string | undefined)[] = [];
  const sendings = paths.map((path) => ({ host: "register.test", path, place: `register.test${path}`, isDeletion: path.startsWith("/delete"), content: path }));
  setShellBridge({
    pageHoldSending: async (hold: Hold) => void holds.push(hold),
    pageNextSending: async () => (holds.at(-1)?.isHeld && answers.at(-1) !== "all" && sendings.shift()) || null,
    pageAnswerSending: async ({ place = "all" }: { place?: string }) => void answers.push(place),
  } as unknown as ShellBridge);
  const agent = {
    viewMode: "compact", getActiveWebview: () => ({ getWebContentsId: () => 1 }), forgetVisibleText() {}, waitForNetworkAndDomIdle: async () => {}, readPageSnapshot: async () => "", refreshPageFacts: async () => "",
    requestMandatoryApproval: async (_: unknown, text: string) => asked.push(text) > 0,
  } as unknown as DockedBrowserAgent;
  const step = { agent, action: { tool: "click", target: "#1" }, task: { sessionId }, signal: new AbortController().signal } as unknown as ToolStep;
  const facts = { errand: "look", holdsSending: true, element: { ...noElement, button: "Go", ...element }, currentUrl: "http://register.test/", currentTitle: "Register", isOwnersSite: () => false, ...some } as Partial<StepFacts> as StepFacts;
  let during: Hold | undefined;
  const { lesson } = await runWithoutSending(step, facts, async () => {
    during = holds.at(-1);
    await new Promise((goOn) => setTimeout(goOn));
    return { outcome: "done", text: "", lesson: { tool: "click", label: "Go", urlBefore: "", urlAfter: "", wasShown: () => true } };
  }, isApproved);
  expect(holds.at(-1)?.isHeld).toBe(false);
  return { during, asked: asked.length, answers, isLearned: lesson !== undefined };
}

const filledIn: Partial<PressedElement> = { use: "form", surroundings: { ...noElement.surroundings, isFilledIn: true } };
it.each<[Partial<StepFacts>, Partial<PressedElement>, ExpectedSending]>([
  [{}, { use: "form" }, "nothing"], [{}, filledIn, "answer"], [{ isOwnersSite: () => true }, filledIn, "nothing"],
  [{}, { use: "search" }, "search"], [{}, { place: "cookies" }, "search"],
  // A search tells no site who the owner is, whatever else he wants done.
  [{ errand: "change" }, { use: "search" }, "search"],
])("%j, %j: the page may send %s unasked", async (some, element, expected) => {
  expect((await press(expected, some, element)).during).toMatchObject({ isHeld: true, expected });
});

it("the owner's yes covers a whole press, an earlier one only what is sent to the same place, and neither is learned", async () => {
  expect(await press("quiet", {}, {}, false, [])).toMatchObject({ asked: 0, isLearned: true });
  expect(await press("new", {}, {})).toMatchObject({ asked: 1, answers: ["all"], isLearned: false });
  settleQuestions("settled", [sendingTo("http://register.test/companies/44")]);
  expect(await press("settled", {}, {})).toMatchObject({ asked: 1, answers: ["register.test/companies/45", "all"] });
  expect(await press("settled", {}, {}, false, ["/companies/46"])).toMatchObject({ asked: 0, isLearned: false });
  settleQuestions("settled", [sendingTo("http://register.test/delete")]);
  expect(await press("settled", {}, {}, false, ["/delete"])).toMatchObject({ asked: 1 });
  expect(await press("approved", {}, {}, true)).toMatchObject({ during: { isHeld: false }, asked: 0 });
});

it("under an order, only what belongs to something else waits for the owner", async () => {
  const order: Partial<StepFacts> = { errand: "change", ownersTask: "Cancel my booking", orders: "cancel my booking", ordered: new Set(["cancel", "booking"]), forbidden: new Set(), approvedPlan: "" };
  expect(await press("ordered", order, { button: "Cancel" }, false, ["/bookings/7/cancel"])).toMatchObject({ asked: 0, answers: ["register.test/bookings/7/cancel", "all"], isLearned: true });
  expect(await press("stray", order, { button: "Continue" }, false, ["/account/close"])).toMatchObject({ asked: 1, isLearned: false });
});
