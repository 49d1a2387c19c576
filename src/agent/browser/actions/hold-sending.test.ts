// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { settleQuestions } from "#conversation/limits/settled-questions.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { sendingTo } from "./guards/leak-guard.ts";
import { noElement } from "./guards/step-facts.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { runWithSendingHeld } from "./hold-sending.ts";
import type { PressedElement } from "./read-pressed.ts";
import type { SecondLook } from "./second-look/second-look.ts";
import type { ToolStep } from "./tool-step.ts";

/** What the second look finds, null where no model answers. */
const look = vi.hoisted(() => ({ found: null as SecondLook | null, takesMs: 0 }));
/**
 * Read when the pressed step runs, not when `press` is called, so a test that changes it must
 * first let an earlier press get that far.
 */
let pressTakesMs = 0;
vi.mock("./second-look/second-look.ts", () => ({
  async takeSecondLook(_task: unknown, _deed: unknown, signal?: AbortSignal) {
    // The wait comes before the check of the signal, so a look whose signal ends meanwhile throws
    // instead of finding something.
    if (look.takesMs > 0) await new Promise((goOn) => setTimeout(goOn, look.takesMs));
    signal?.throwIfAborted();
    return look.found;
  },
}));

type Hold = Parameters<NonNullable<ShellBridge["pageHoldSending"]>>[0];

/** What the studio asks of the host and of the owner while a page that is pressed sends twice. */
async function press(sessionId: string, some: Partial<StepFacts>, element: Partial<PressedElement>, isApproved = false, paths = ["/companies/45", "/entries"], hasSocket = false, tool = "click") {
  const asked: string[] = [];
  const holds: Hold[] = [];
  const answers: (string | undefined)[] = [];
  const sendings = paths.map((path) => ({ host: "register.test", path, place: `register.test${path}`, isDeletion: path.startsWith("/delete"), content: path }));
  setShellBridge({
    // `push` gives the new length, at least 1, so this notes the hold and hands back `hasSocket`
    // in one expression.
    pageHoldSending: async (hold: Hold) => ({ hasSocket: holds.push(hold) > 0 && hasSocket }),
    async pageNextSending() {
      // This sending turns up only once the step is over and the page is merely watched, which
      // `runHeld` tells the host in its last call.
      if (sendings[0]?.path === "/late") await vi.waitFor(() => expect(holds.at(-1)?.isWatched).toBe(true));
      // Null ends the loop in `runHeld` that watches the page: when it is neither held nor
      // watched, after a yes to everything, or when no sendings are left.
      return ((holds.at(-1)?.isHeld || holds.at(-1)?.isWatched) && answers.at(-1) !== "all" && sendings.shift()) || null;
    },
    pageAnswerSending: async ({ isAllowed, place = "all" }: { isAllowed: boolean; place?: string }) => void answers.push(isAllowed ? place : `not ${place}`),
  } as unknown as ShellBridge);
  const agent = {
    viewMode: "compact", looksUnderWay: 0, emit() {}, waitIfUserInControl: async () => {}, getActiveWebview: () => ({ getWebContentsId: () => 1 }), forgetVisibleText() {}, waitForNetworkAndDomIdle: async () => {}, readPageSnapshot: async () => "", refreshPageFacts: async () => "",
    // The owner says yes each time here, as the length after `push` is above 0. Only the number of
    // questions varies.
    requestMandatoryApproval: async (_: unknown, text: string) => asked.push(text) > 0,
  } as unknown as DockedBrowserAgent;
  const end = new AbortController();
  const step = { agent, action: { tool, target: "#1" }, task: { sessionId }, signal: end.signal } as unknown as ToolStep;
  // Without `holdsSending` and a goal, which comes in through `some`, the step would run without a
  // hold.
  const facts = { ownersChat: "", wordOrigins: new Map(), holdsSending: true, element: { ...noElement, button: "Go", ...element }, currentUrl: "http://register.test/", currentTitle: "Register", isOwnersSite: () => false, ...some } as Partial<StepFacts> as StepFacts;
  let during: Hold | undefined;
  const { lesson } = await runWithSendingHeld(step, facts, async () => {
    during = holds.at(-1);
    await new Promise((goOn) => setTimeout(goOn, pressTakesMs));
    return { outcome: "done", text: "", lesson: { tool: "click", label: "Go", urlBefore: "", urlAfter: "", wasShown: () => true } };
  }, isApproved);
  // As in real use, the step's own signal ends with it. A look that begins later must go by the
  // signal of the press, or it would throw.
  end.abort();
  // `asked` is a count taken now, but `answers` is the live array, so an answer given after the
  // return still shows up in it.
  return { during, isReleased: holds.at(-1)?.isHeld === false, asked: asked.length, answers, isLearned: lesson !== undefined };
}

const task = { goal: "Cancel my booking 7" };

it("what the owner has asked for leaves at once, all else waits for him", async () => {
  look.found = { isAsked: true, pays: false, unasked: "" };
  expect(await press("asked", task, { button: "取り消す" }, false, ["/x/7"])).toMatchObject({ isReleased: true, asked: 0, answers: ["register.test/x/7"], isLearned: true });
  look.found = { isAsked: true, pays: true, unasked: "" };
  // Paying needs the owner's yes even where he has asked for the deed.
  expect(await press("dear", task, {}, false, ["/x/7"])).toMatchObject({ asked: 1 });
  look.found = { isAsked: false, pays: false, unasked: "all other bookings" };
  expect(await press("more", task, { button: "Cancel booking" }, false, ["/bookings/7/cancel"])).toMatchObject({ asked: 1, isLearned: false });
  // Whoever closes something needn't send anything for it, and isn't asked.
  expect(await press("pop-up", task, { button: "Close", place: "dialog" }, false, ["/tips/4"])).toMatchObject({ asked: 0, answers: ["not register.test/tips/4"] });
  look.found = null;
  expect(await press("no answer", task, {}, false, ["/x/7"])).toMatchObject({ asked: 1 });
});

it("the owner's yes covers what is sent to the same place, also later, and isn't learned", async () => {
  expect(await press("quiet", task, {}, false, [])).toMatchObject({ during: { isHeld: true }, asked: 0, isLearned: true });
  // `look.found` is null here, so nothing leaves without the owner. Two different places make two
  // questions, and his answers drop the lesson.
  expect(await press("new", task, {})).toMatchObject({ isReleased: true, asked: 2, answers: ["register.test/companies/45", "register.test/entries"], isLearned: false });
  settleQuestions("settled", [sendingTo("http://register.test/companies/44")]);
  // The yes for /companies/44 also covers /companies/45, so the one question is about /entries.
  expect(await press("settled", task, {})).toMatchObject({ asked: 1, answers: ["register.test/companies/45", "register.test/entries"] });
  // Nobody is asked, yet the lesson is dropped, because an earlier yes and not the look has let
  // this through.
  expect(await press("settled", task, {}, false, ["/companies/46"])).toMatchObject({ asked: 0, isLearned: false });
  settleQuestions("settled", [sendingTo("http://register.test/delete")]);
  // A settled answer isn't consulted for a deletion, so even the very same place is asked about.
  expect(await press("settled", task, {}, false, ["/delete"])).toMatchObject({ asked: 1 });
  // An approved step isn't held. What `during` shows is the release sent before it runs, as the
  // press before may still hold the page.
  expect(await press("approved", task, {}, true)).toMatchObject({ during: { isHeld: false }, asked: 0 });
});

it("slow looks are waited for, also by the next step, and a press that was stopped doesn't release the next one", async () => {
  look.found = { isAsked: true, pays: false, unasked: "" };
  look.takesMs = 40;
  // The step is done at once and the look takes 40 ms, so the answer is there only because
  // `runHeld` waits for `judging`.
  expect(await press("slow", task, {}, false, ["/x/7"])).toMatchObject({ asked: 0, answers: ["register.test/x/7"] });
  look.takesMs = 200;
  const { answers } = await press("late", task, {}, false, ["/late"]);
  await new Promise((goOn) => setTimeout(goOn, 100));
  // The press has returned and its look of 200 ms is still under way, so nothing is answered yet.
  expect(answers).toEqual([]);
  // Presses are kept by page, not by session, so this one first waits for the late look on the
  // same page.
  await press("next", task, {}, false, []);
  expect(answers).toEqual(["register.test/late"]);
  Object.assign(look, { found: null, takesMs: 0 });

  pressTakesMs = 50;
  const stopped = press("stopped", task, {}, false, []);
  // Gives the first press time to start its 50 ms before the value goes back to 0 for the next.
  await new Promise((goOn) => setTimeout(goOn, 10));
  pressTakesMs = 0;
  await press("next", task, {}, false, []);
  // The next press has ended this one, so its `finally` skips the release, which would have freed
  // the page under the next press.
  expect(await stopped).toMatchObject({ isReleased: false });
});

it("where a page can send through a socket, the press itself has to wait", async () => {
  // Nothing is sent here, so the question is about the press itself, before it runs.
  expect(await press("socket", task, { button: "Send", use: "other" }, false, [], true)).toMatchObject({ asked: 1 });
  expect(await press("menu", task, { button: "Menu", use: "opener" }, false, [], true)).toMatchObject({ asked: 0 });
  // Scrolling is held too, but isn't a press, so a socket brings no look beforehand.
  expect(await press("further down", task, {}, false, [], true, "scroll")).toMatchObject({ asked: 0 });
});
