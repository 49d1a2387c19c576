// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { withoutStreaming } from "#conversation/saving/chat-changes.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { openWebAiTab, webAiConsult } from "#platform/ports.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { loadSettings, saveSettings } from "#settings/settings-store.ts";
import { allReviews, dropReviews } from "../reviews/records/review-state.ts";
import { stopReviewWork } from "../reviews/running-work.ts";
import { upsertPlanArtifact } from "../store/changes/save-plan.ts";
import { findOpenPlan, setPlansCompany } from "../store/plan-store.ts";
import type { CouncilRunRequest, CouncilTarget } from "./council-types.ts";
import { buildKeptFindingsBlock } from "./kept-findings.ts";
import { withoutRejected } from "./papers/keep-as-review.ts";
import { runPlanReviewCouncil } from "./run-plan-review-council.ts";
import { askCouncilReviewerFollowUp } from "./seats/reviewer-follow-up.ts";

/**
 * Stands in the plan, in a project file and in a question, so the tests can follow where it goes
 * and where it is blacked out.
 */
const secret = "sk_live_0123456789abcdefXYZ";
/**
 * An answer in the form that reviewers are asked for, with one finding; verdict and trap are what
 * the tests vary.
 */
const review = (verdict: string, trap: string) =>
  JSON.stringify({ verdict, readiness_score: 60, summary: `${verdict}!`, findings: [{ severity: "high", section_ref: "Pay", trap, concrete_fix: "Fix" }] });
/**
 * Server-sent events as a chat completion streams them: one piece with the whole text, then the
 * closing mark.
 */
const streamed = (text: string) =>
  new Response(`data: ${JSON.stringify({ choices: [{ delta: { content: text }, finish_reason: "stop" }] })}\n\ndata: [DONE]\n\n`);
/**
 * The id serves as label and model, too, which makes it easy to recognize in an expectation.
 */
const seat = (id: string, backend: string): CouncilTarget => ({ id, label: id, backend, modelId: id, thinkingLevel: "low" });
/**
 * One seat for each way a review can go: local, two cloud services that answer or fail, one that
 * stays silent, and a web chat that doesn't go through fetch.
 */
const [local, openai, groq, deepseek, web] = [
  seat("local:gemma", "local_ollama"), seat("byok:openai", "openai"), seat("byok:groq", "groq"), seat("byok:deepseek", "deepseek"), seat("web_ai:claude", "web_ai"),
] as const;

/** What each service answers, by a part of its address. A service that isn't here never does. */
let services: Record<string, () => Response>;
/**
 * Every request through fetch, in order, including those that get no answer.
 */
let asked: { address: string; body: string }[];
/**
 * Files by their path within the project; a Map keeps the order in which they were first written.
 */
const written = new Map<string, string>();
/**
 * beforeEach doesn't clear this, so the check for exactly one call relies on a single test sending
 * to the coding program.
 */
const post = vi.fn(async () => []);

beforeEach(async () => {
  localStorage.clear();
  // Emptying localStorage doesn't reach what the store holds in memory, so earlier reviews are
  // dropped by their ids.
  dropReviews(allReviews().map(({ reviewId }) => reviewId));
  asked = [];
  written.clear();
  // Functions and not finished responses, because the body of a Response can be read only once.
  // The first two name the same flaw in different words, so that they get merged; DeepSeek is
  // absent on purpose and keeps its seat running.
  services = {
    "11434": () => Response.json({ message: { content: review("WARNINGS", "Charges the customer twice") } }),
    "api.openai.com": () => streamed(review("CRITICAL", "The customer is charged twice")),
    // An HTTP failure, which has to end in an error for this seat alone.
    groq: () => new Response("{}", { status: 500 }),
  };
  // Takes the place of the network for every seat that uses fetch.
  vi.stubGlobal("fetch", (address: string, { body, signal }: RequestInit) => {
    asked.push({ address, body: String(body) });
    const name = Object.keys(services).find((part) => address.includes(part));
    // A service without an answer settles only when its request is aborted, which lets tests check
    // Stop and the time limit.
    return name ? Promise.resolve(services[name]?.()) : new Promise((_, reject) => signal?.addEventListener("abort", () => reject(signal.reason)));
  });
  // Only the parts of the bridge that a run needs, hence the cast. The project file holds the
  // secret as well, so context read from disk is covered by the check on what leaves the machine.
  setShellBridge({
    projectsGetHub: async () => ({ projects: [{ id: "p", name: "Shop", path: "C:\\Shop" }], activeProjectId: null }),
    webAiReadContextFiles: async () => ({ files: [{ path: "src\\pay.ts", content: `const key = "${secret}"` }] }),
    // Keeps the text in memory, so nothing is written to disk.
    projectsWriteFile: async ({ relativePath, content }) => {
      written.set(relativePath, content);
      return { ok: true, files: [] };
    },
    // Both programs have the project open but only cursor is connected, so a request has to choose
    // between them.
    bridgeGetState: async () => ({ messages: [], programs: ["claude", "cursor"].map((platform) => (
      { id: platform, platform, label: platform, addedAt: 1, lastSeenAt: 1, isConnected: platform === "cursor", projectPath: "C:\\Shop" })) }),
    bridgePostMessage: post,
  } satisfies Partial<ShellBridge> as unknown as ShellBridge);
  openWebAiTab.fill(() => ({ open: false }));
  // This seat's review comes through onOutcome, after a moment of waiting for the owner, and its
  // JSON is wrapped in a code fence.
  webAiConsult.fill(async (_, options) => {
    options?.onWaitingForOwner?.(true);
    options?.onOutcome?.({ ok: true, markdown: `\`\`\`json\n${review("APPROVED", "No receipt")}\n\`\`\`` });
    return "";
  });
  // Cloud seats can be asked only with local-only mode off and a key for each service; the test
  // about that mode switches it on again for itself.
  const settings = loadSettings();
  const withKey = (id: "openai" | "groq" | "deepseek") => ({ [id]: { ...settings.providers[id], apiKey: "a-long-enough-key" } });
  await saveSettings({ ...settings, strictLocalOnlyMode: false, providers: { ...settings.providers, ...withKey("openai"), ...withKey("groq"), ...withKey("deepseek") } });
  // One empty chat, made the active one, is where the runs put their messages.
  chatStore.updateSessions(() => [{ id: "chat", updatedAt: 1, messages: [] } as unknown as ChatSession]);
  chatStore.setActiveSession("chat");
});
// Ends runs that still wait, such as those of silent services, before the bridge and fetch are
// taken from them.
afterEach(() => {
  stopReviewWork();
  setShellBridge(null);
  vi.unstubAllGlobals();
});

/**
 * These read the store at each call, so they can be polled while a run goes on.
 */
const messages = () => chatStore.getState().sessions[0]?.messages ?? [];
const lastRun = () => messages().at(-1)?.planReviewCouncil;
const statuses = () => lastRun()?.legs.map(({ status }) => status).join();
/**
 * Doesn't wait for the run: a test polls for the state it needs, or looks at a run that is still
 * going. The plan holds a link to a project file and the secret.
 */
function ask(targets: readonly CouncilTarget[], more: Partial<CouncilRunRequest> = {}): void {
  const planMarkdown = `# Shop\n\nfile:///C:/Shop/pay.ts\n\n- [ ] Pay with ${secret}`;
  void runPlanReviewCouncil({ planSlug: "plan_1", companyEntityId: "shop", planTitle: "Shop", planMarkdown, targets, autoSendToIde: false, ...more });
}

it("gathers what the reviewers find, and Stop keeps what they have said by then", async () => {
  ask([local, openai, groq, deepseek, web]);
  // Asks again while the first run is going; the check for a single message shows that this starts
  // no second one.
  ask([local]);
  // The run stays in this state, as DeepSeek never answers.
  await vi.waitUntil(() => statuses() === "done,done,error,running,done");
  expect(messages()).toHaveLength(1);
  // The verdict is the worst of WARNINGS, CRITICAL and APPROVED. The two wordings of the double
  // charge make one finding and the missing receipt the other. The label says 3 because only seats
  // with a result count, not the failed or the running one.
  expect(lastRun()).toMatchObject({ status: "running", verdict: "CRITICAL", planHash: expect.stringMatching(/^[\da-f]{64}$/) as string, findings: [{ agreementRatioLabel: "2 of 3 reviewers" }, {}] });
  expect(lastRun()?.legs[2]?.error).toContain("500");
  // Port 11434 belongs to the local model: it must get the secret in full, and no other address
  // may get it.
  for (const { address, body } of asked) expect(body.includes(secret)).toBe(address.includes("11434"));

  // Taken before Stop, to show that a chat reloaded in the middle of a run holds the same as one
  // that was stopped.
  const reloaded = withoutStreaming(messages()[0] ?? expect.fail());
  stopReviewWork();
  await vi.waitUntil(() => !messages()[0]?.isStreaming);
  // Only the seat still running becomes cancelled; both findings survive.
  expect(messages()[0]).toMatchObject({ planReviewCouncil: { status: "cancelled", findings: [{}, {}], legs: [{}, {}, {}, { status: "cancelled" }, {}] } });
  expect(reloaded.planReviewCouncil).toEqual(lastRun());
});

it("sums up, keeps the review in the plan's project, and answers questions about it", async () => {
  const brief = "Don't build it yet.";
  // The first request to this service is the review, and later ones are the summing up and the
  // follow-up question, so they get the brief.
  let count = 0;
  // The local model may see the secret and repeat it in a finding; the files written afterwards
  // must not.
  services["11434"] = () => Response.json({ message: { content: review("WARNINGS", `Charges twice with ${secret}`) } });
  services["api.openai.com"] = () => streamed(count++ === 0 ? review("CRITICAL", "The customer is charged twice") : brief);
  // The hub has to know the project before the run starts, or the plan's link to C:/Shop leads to
  // no folder.
  await projectHub.refreshFromDisk();
  await setPlansCompany("shop");

  ask([local, { ...openai, contextWindowTokens: 128_000 }], { autoSendToIde: true });
  // The message gets its text at the end, so this waits for the files and the request as well.
  await vi.waitUntil(() => messages()[0]?.content);
  expect(lastRun()).toMatchObject({ status: "done", version: 1, executiveBrief: brief, projectPath: "C:\\Shop" });
  // The order counts: first the archive of the run, then the hand-off.
  expect([...written.keys()]).toEqual([".daravor/reviews/council_plan_1_v1.md", ".daravor/reviews/handoff_plan_1_v1.md"]);
  for (const text of written.values()) expect(text).toMatch(/Charges twice with \[REDACTED/);
  expect(messages()[0]?.content).toMatch(/\.daravor\/reviews\/handoff_plan_1_v1\.md`\. cursor was asked/);
  // cursor is chosen as the connected one, although claude comes first in the list.
  expect(post).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type: "ask_zerudoravoz", targetPlatform: "cursor" }));

  const run = lastRun() ?? expect.fail();
  const question = { run, question: `Is ${secret} safe?`, history: [], checkedFindingIds: [], settings: loadSettings() };
  // An answer names the service's label, "OpenAI", whereas the refusal below names the seat's own.
  expect(await askCouncilReviewerFollowUp({ ...question, preferredTargetId: openai.id })).toMatchObject({ ok: true, answerMarkdown: brief, reviewerLabel: "OpenAI" });
  expect(asked.at(-1)?.body).toContain("[REDACTED_SECRET_1]");
  // The same question with privacy mode on must be refused, as this seat is in the cloud.
  expect(await askCouncilReviewerFollowUp({ ...question, preferredTargetId: openai.id, privacyModeEnabled: true })).toMatchObject({ ok: false, reviewerLabel: openai.label });

  // Takes the run out of the chat, yet the next one must be version 2: the count can't rest on
  // this message alone.
  chatStore.patchMessage("chat", messages()[0]?.id ?? "", { planReviewCouncil: undefined });
  ask([local]);
  await vi.waitUntil(() => lastRun()?.version === 2 && messages()[1]?.content);
});

it("keeps one company's plan out of another's projects", async () => {
  await projectHub.refreshFromDisk();
  // The project is selected for both companies, so a selected project alone must not decide where
  // a plan belongs.
  await projectHub.selectProject("p");
  // The slug is the same for both, and each still starts at version 1. This plan links to no file,
  // so nothing in its text hints at a folder, and the bakery has to end up without one.
  for (const [companyEntityId, projectPath] of [["shop", "C:\\Shop"], ["bakery", undefined]] as const) {
    ask([local], { companyEntityId, planMarkdown: "# Opening hours" });
    await vi.waitUntil(() => messages().at(-1)?.content && lastRun()?.companyEntityId === companyEntityId);
    expect(lastRun()).toMatchObject({ version: 1, projectPath });
  }
});

it("tells the agent what the owner keeps of the last review, while he may speak of it", async () => {
  ask([local]);
  await vi.waitUntil(() => messages()[0]?.content);
  const { id = "" } = lastRun()?.findings[0] ?? {};
  const told = (prompt: string) => buildKeptFindingsBlock("chat", prompt);
  // The finding is wrapped as external data, since its words come from a model and not from the
  // owner.
  expect(told("Work them in")).toMatch(/plan_1[^]*<untrusted_external_data_\w+ source="review council">[^]*- \*\*Trap:\*\* Charges the customer twice\n/);
  // Five later messages put the review out of sight: from then on only a prompt that speaks of the
  // findings brings them back.
  chatStore.appendMessages("chat", ...Array.from({ length: 5 }, (_, index) => ({ id: `later ${index}`, role: "user" as const, content: "Hi", timestamp: 1 })));
  expect(told("How is the weather?")).toBe("");
  expect(told("Work the findings in")).toContain("Charges the customer twice");
  chatStore.patchMessage("chat", messages()[0]?.id ?? "", { councilNotes: { rejectedFindingIds: [id], ownerNote: "", followUps: [] } });
  // The only finding is rejected, so there is nothing left to tell, even when asked for.
  expect(told("Work the findings in")).toBe("");
});

it("makes the plan under review the one that is talked of", async () => {
  const write = async (title: string) => upsertPlanArtifact({ sessionId: "chat", companyEntityId: "shop", markdown: `# ${title}\n\n- [ ] Open`, createNewSeparatePlan: true });
  // Written one after the other, so Kitchen is the later plan, and the review of Garden has to
  // move the focus back.
  const [garden] = [await write("Garden"), await write("Kitchen")];
  ask([local], { planSlug: garden.ok ? garden.summary.planId : "" });
  // Checked right after asking, without waiting: the switch may not depend on the reviewer's
  // answer.
  expect(findOpenPlan("shop", "chat")?.title).toBe("Garden");
});

it("takes only what the owner keeps into the plan, also from the list of reviews", async () => {
  // The findings lack severity and fix, which a reviewer may leave out. The missing fix also
  // explains why the expected point has no detail.
  services["11434"] = () => Response.json({ message: { content: JSON.stringify({
    verdict: "WARNINGS", findings: [{ section_ref: "Pay", trap: "Charges the customer twice" }, { section_ref: "Logs", trap: "They grow for ever" }],
  }) } });
  ask([local]);
  await vi.waitUntil(() => messages()[0]?.content);
  // beforeEach has dropped the earlier ones, so the first review is that of this run.
  const [review] = allReviews();
  const rejectedFindingIds = [lastRun()?.findings[0]?.id ?? ""];
  chatStore.patchMessage("chat", messages()[0]?.id ?? "", { councilNotes: { rejectedFindingIds, ownerNote: "", followUps: [] } });
  // "All of it" stands for the stored text. It has to be replaced by one rendered from the kept
  // findings, so the rejected flaw is gone from the points and from the text.
  const kept = await withoutRejected(review ?? expect.fail(), "All of it");
  expect(kept).toEqual({ points: [{ point: "Logs: They grow for ever" }], text: expect.not.stringContaining("twice") });
});

it("tells the reviewers of a changed plan what has changed, and what they found last time", async () => {
  // Saves the plan as a real artifact and returns what a run needs to find its earlier versions.
  const write = async (planMarkdown: string) => {
    const saved = await upsertPlanArtifact({ sessionId: "chat", markdown: planMarkdown });
    if (!saved.ok) return expect.fail(saved.reason);
    const { planId: planSlug, companyEntityId } = saved.summary;
    return { planSlug, companyEntityId, planMarkdown };
  };
  ask([local], await write("# Shop\n\n## Pay\n\nBy card.\n"));
  await vi.waitUntil(() => lastRun()?.status === "done");
  // There is nothing to compare the first run with.
  expect(lastRun()?.isReReview).toBe(false);
  const [finding] = lastRun()?.findings ?? [];
  // One in which nobody had his say doesn't count.
  ask([groq], await write("# Shop\n\n## Pay\n\nBy invoice.\n"));
  // The failed run still uses up version 2.
  await vi.waitUntil(() => lastRun()?.version === 2 && lastRun()?.status === "error");
  ask([local], await write("# Shop\n\n## Pay\n\nBy invoice.\n"));
  await vi.waitUntil(() => lastRun()?.version === 3 && lastRun()?.status === "done");
  expect(lastRun()?.isReReview).toBe(true);
  // Version 3 is compared with version 1, as nobody answered in version 2. The body is JSON, so
  // its line breaks are written as "\n" and the pattern can run across them.
  expect(asked.at(-1)?.body).toMatch(/\(from Review v1\):\\n1\. Pay: Charges the customer twice\\n\\nADDED.*\+ By invoice\..*- By card\./);

  // The id comes from the finding of version 1, yet version 4 must hear of the rejection, although
  // version 3 has raised the flaw again.
  const rejectedFindingIds = [finding?.id ?? ""];
  for (const { id } of messages()) chatStore.patchMessage("chat", id, { councilNotes: { rejectedFindingIds, ownerNote: "", followUps: [] } });
  ask([local], await write("# Shop\n\n## Pay\n\nBy cash.\n"));
  await vi.waitUntil(() => lastRun()?.version === 4 && lastRun()?.status === "done");
  expect(asked.at(-1)?.body).toContain("1. (Rejected by the owner: do not raise it again.) Pay: Charges the customer twice");
});

it("asks nobody in the cloud where the settings forbid it, whatever was asked for", async () => {
  // Switched on after beforeEach has stored the keys, so the setting alone must hold the cloud
  // seats back.
  await saveSettings({ ...loadSettings(), strictLocalOnlyMode: true });
  ask([openai, web, local]);

  await vi.waitUntil(() => lastRun()?.status === "done");
  expect(statuses()).toBe("error,error,done");
  // Looks at the requests and not only at the statuses: a seat could show an error and have sent
  // the plan all the same.
  expect(new Set(asked.map(({ address }) => new URL(address).host))).toEqual(new Set(["127.0.0.1:11434"]));
});

it("gives up on a local model after two minutes", async () => {
  // With no service left, the local model's request hangs until something aborts it.
  services = {};
  // Comes before ask, so that the time limit is set on the fake clock. Only these two functions
  // are faked; the rest keeps its own time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  ask([local]);
  await vi.waitUntil(() => asked.length === 1);
  // 120,000 ms are the 120 s that the error message names.
  await vi.advanceTimersByTimeAsync(120_000);
  // Real timers return before the last wait, which polls for the outcome.
  vi.useRealTimers();
  await vi.waitUntil(() => lastRun()?.status === "error");
  expect(lastRun()?.legs).toMatchObject([{ status: "error", error: "No answer within 120 s." }]);
});
