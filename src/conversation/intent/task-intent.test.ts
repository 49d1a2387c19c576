/*
 * Pins how a prompt becomes a classification and how that is kept for each session. The tables
 * call the fast rules, the recon check, the reader of model replies and the offline rules
 * directly, while "one prompt" goes through `classifyTaskIntent` with a faked model.
 * Classifications and overrides live in module state that outlasts a single test, so those tests
 * use session ids of their own. The plan checks take nothing but a prompt, yet their answer also
 * depends on the session classified last.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { classifyTaskIntent } from "./classify-task-intent.ts";
import { classifyIntentFastPath, classifyIntentOffline } from "./intent-rules.ts";
import { parseIntentClassification } from "./parse-intent-reply.ts";
import { isApplyReviewRevisionRequest, isXrayPlanRequest } from "./plan-requests.ts";
import { isReconRequest } from "./recon-request.ts";
import { getSessionIntentClassification, setIntentOverride, storeIntentClassification } from "./session-intent.ts";
import { makeClassification, type IntentClassifierInput, type TaskIntentKind } from "./task-intent.ts";

/**
 * `more` is spread last, so a row can replace the session id or the prompt as well as add facts.
 */
const asked = (userPrompt: string, more: Partial<IntentClassifierInput> = {}) => ({ userPrompt, sessionId: "s", ...more });

describe("what needs no model", () => {
  // Null means that the rules give no verdict and leave the prompt to a later stage.
  // `toMatchObject` compares only the fields a row names. Facts outweigh words here: a pending
  // gate takes the verdict from a greeting, a local address keeps "rebuild this page" from being
  // recon, and a known bridge hint beats "clone this website", while an unknown hint counts as
  // none.
  it.each<[string, Partial<IntentClassifierInput>, object | null]>([
    ["hi there!", {}, { kind: "casual_chat", confidence: 0.95, isReadOnly: true }],
    ["hi there!", { hasPendingXRayGate: true }, null],
    ["  ", {}, { kind: "casual_chat", confidence: 1, normalizedGoal: "" }],
    ["clone this website", {}, { kind: "xray_architecture_recon", isReadOnly: true, wantsSoftwareBuildPlan: true }],
    ["rebuild this page with plain CSS", { currentUrl: "http://localhost:3000/" }, null],
    ["how the site is built", {}, { kind: "xray_architecture_recon", wantsSoftwareBuildPlan: false }],
    ["[✅ X-RAY SCOPE APPROVED]\nProceed", {}, { kind: "xray_architecture_recon", isReadOnly: false }],
    [
      "[ZERUDORAVOZ BRIDGE SIGNAL — BUILD / FIX READY] Please test", {},
      { kind: "software_director_or_qa", confidence: 0.99, shouldReplyOverBridge: true },
    ],
    ["export all my\ninvoices and report back over the bridge", {}, { kind: "web_data_harvest", shouldReplyOverBridge: true }],
    ["Download our invoices of 2025", {}, { kind: "web_data_harvest" }],
    ["Check my mail", {}, null],
    ["Turn off two-factor", {}, null],
    ["Charge Bob 50 dollars", {}, null],
    ["Schick Anna die Rechnung", {}, null],
    ["why is the sky blue?", {}, { kind: "casual_chat" }],
    ["clone this website", { bridgeIntentHint: "web_data_harvest", bridgeReadOnly: false }, { source: "bridge_typed", isReadOnly: false }],
    ["open the project", { bridgeIntentHint: "something_else" }, null],
    ["inspect the billing settings on https://console.cloud.test", {}, null],
  ])("%s %j", (prompt, more, expected) => {
    const classification = classifyIntentFastPath(asked(prompt, more));
    if (expected) expect(classification).toMatchObject(expected);
    else expect(classification).toBeNull();
  });

  // What is planned matters, not the word "plan": a blueprint after studying their site is recon,
  // a blueprint for a patio is not. Our own app counts only once somebody else's layout comes into
  // it.
  it.each([
    ["make a plan to add these features into our app", false],
    ["study the layout of their site and draft a blueprint", true],
    ["draft a blueprint for the patio layout", false],
    ["book an X-ray for the dog", false],
    ["x-ray notion.so", true],
    ["make a plan for our app with their layout", true],
    ["make a plan for the new UI of our app, then build it", false],
    ["Analyze my invoices and build a plan to save money", false],
    ["Look at Jobber and make a plan for something like it", true],
    ["How is this site built?", true],
    ["How is the app doing?", false],
    ["extract the strings of Setup.exe", true],
    ["run Setup.exe", false],
    ["look at https://competitor.test", false],
  ])("recon: %s: %s", (prompt, isRecon) => expect(isReconRequest(prompt)).toBe(isRecon));
});

describe("a model's answer", () => {
  // Wraps the JSON in a sentence and a code fence, so the parser has to find the object inside
  // other text.
  const reply = (answer: object) => `Sure:\n\`\`\`json\n${JSON.stringify(answer)}\n\`\`\``;

  // The prompt can overrule the model: "Read-only" turns an account change into a lookup, and
  // "inspect my billing" does not become recon even at confidence 0.9. Values are also brought
  // into range: a confidence of 0 becomes 0.75, the string "1.7" becomes 1, and the goal "a \n b"
  // becomes "a b". An unknown kind voids the whole answer.
  it.each<[string, object, object | null]>([
    [
      "inspect my billing", { kind: "xray_architecture_recon", confidence: 0.9 },
      { kind: "web_read_only_lookup", isReadOnly: true, wantsReverseEngineeringOrVesk: false },
    ],
    [
      "reverse engineer the app", { kind: "xray_architecture_recon", confidence: 0.6, wantsReverseEngineeringOrVesk: true },
      { kind: "xray_architecture_recon", confidence: 0.6, wantsReverseEngineeringOrVesk: true, wantsSoftwareBuildPlan: false },
    ],
    ["Read-only: what is on?", { kind: "web_account_admin_action" }, { kind: "web_read_only_lookup", isReadOnly: true }],
    [
      "turn on the alerts, don't touch anything else", { kind: "web_account_admin_action", isReadOnly: true },
      { kind: "web_account_admin_action", isReadOnly: false },
    ],
    ["x", { kind: " web_data_harvest ", confidence: 0 }, { kind: "web_data_harvest", confidence: 0.75, normalizedGoal: "x" }],
    ["x", { kind: "casual_chat", confidence: "1.7", normalizedGoal: "a \n b" }, { confidence: 1, normalizedGoal: "a b" }],
    ["x", { kind: "shopping" }, null],
  ])("%s %j", (prompt, answer, expected) => {
    const classification = parseIntentClassification(reply(answer), asked(prompt));
    if (expected) expect(classification).toMatchObject(expected);
    else expect(classification).toBeNull();
  });

  // "} {" has both braces in the wrong order, and "[1]" is valid JSON without a kind. Both must
  // give null instead of throwing.
  it.each(["", "I can't tell.", "} {", "[1]"])("unusable: %s", (text) => {
    expect(parseIntentClassification(text, asked("x"))).toBeNull();
  });
});

// These rules give a kind for every row, unlike the fast path. The same words can land elsewhere
// through the address: "is it already set up" is chat without a page and a lookup with one open,
// and the refactoring question is software work on localhost but a lookup on a shop's site.
it.each<[string, Partial<IntentClassifierInput>, TaskIntentKind]>([
  ["refactor the component", {}, "software_director_or_qa"],
  ["don't change anything, how would you refactor the component at https://shop.test", {}, "web_read_only_lookup"],
  ["don't change anything, how would you refactor the component at http://localhost:3000", {}, "software_director_or_qa"],
  ["what is the weather", { directorQaEnabled: true }, "software_director_or_qa"],
  ["check whether the webhook is enabled", {}, "web_read_only_lookup"],
  ["turn on two-factor sign-in in my account settings", {}, "web_account_admin_action"],
  ["create a new API key", {}, "web_account_admin_action"],
  ["is it already set up", {}, "casual_chat"],
  ["is it already set up", { currentUrl: "https://shop.test" }, "web_read_only_lookup"],
  ["set up the alarm", {}, "web_account_admin_action"],
])("offline: %s %j: %s", (prompt, more, kind) => {
  expect(classifyIntentOffline(asked(prompt, more))).toMatchObject({ kind, source: "offline_fallback" });
});

describe("one prompt", () => {
  // The fast path gives no verdict on this prompt, so the offline rules supply the first guess and
  // a model's answer may still replace it.
  const prompt = "compare the two invoices from the portal";
  const guess = { kind: "web_read_only_lookup", source: "offline_fallback" };
  // Without an id this reads the session classified last, which is how the tests see which chat is
  // current.
  const kindOf = (session?: string) => getSessionIntentClassification(session)?.kind;
  // Clears the override of the current session only; stored classifications stay. `void` keeps the
  // returned value from Vitest, which would run a returned function as cleanup.
  beforeEach(() => void setIntentOverride());

  it("asks the model without what may be secret, and waits for nobody", async () => {
    const askModel = vi.fn(async () => '{"kind":"web_data_harvest"}');
    const facts = { sessionId: "one", askModel, currentUrl: "https://shop.test/in?token=secret" };
    classifyTaskIntent(`${prompt}. My password is secret-2024`, facts);
    // Nothing is awaited before this line, so the guess must be stored by the time the call
    // returns.
    expect(getSessionIntentClassification()).toMatchObject(guess);
    expect(askModel).toHaveBeenCalledWith(expect.objectContaining({ userPrompt: expect.stringContaining(prompt) }));
    // Covers both places a secret could come from, the password in the prompt and the token in the
    // address.
    expect(JSON.stringify(askModel.mock.calls)).not.toContain("secret");
    // The model's answer arrives later, so this polls until it has taken the guess's place.
    await vi.waitFor(() => expect(getSessionIntentClassification()).toMatchObject({ kind: "web_data_harvest", source: "semantic_llm" }));
    expect(getSessionIntentClassification("another")).toBeUndefined();
  });

  it("goes by the rules when the model fails, or answers after the next prompt", async () => {
    // This answer belongs to a guess that the next call has already replaced, so it must be
    // dropped.
    classifyTaskIntent(prompt, { sessionId: "late", askModel: async () => '{"kind":"web_data_harvest"}' });
    classifyTaskIntent(prompt, { sessionId: "late", askModel: () => Promise.reject(new Error("offline")) });
    // Promise callbacks run before a timer fires, so both the late answer and the failure have had
    // their chance by the next line.
    await new Promise((resolve) => setTimeout(resolve));
    expect(getSessionIntentClassification()).toMatchObject(guess);
  });

  it("heeds what the owner said the session is about, until that is cleared", () => {
    classifyTaskIntent(prompt, { sessionId: "two" });
    // No session is named, so this falls on "two", and the goal is carried over from the
    // classification already stored there.
    expect(setIntentOverride("web_account_admin_action")).toMatchObject({ source: "user_override", normalizedGoal: prompt });
    classifyTaskIntent("hi", { sessionId: "two" });
    classifyTaskIntent("hi", { sessionId: "three" });
    // "hi" alone would be chat. Session "two" keeps the owner's kind, while "three", classified
    // last, is now the current one.
    expect([kindOf("two"), kindOf()]).toEqual(["web_account_admin_action", "casual_chat"]);
    // What he says of another chat leaves the one at work alone.
    setIntentOverride("web_data_harvest", "two");
    expect([kindOf("two"), kindOf()]).toEqual(["web_data_harvest", "casual_chat"]);
    // Makes "two" current again, so that the call without arguments below clears its override and
    // not that of "three".
    classifyTaskIntent("hi", { sessionId: "two" });
    // Clearing returns the stored classification untouched, still marked as the owner's; only the
    // next prompt is judged afresh.
    expect(setIntentOverride()).toMatchObject({ source: "user_override" });
    classifyTaskIntent("hi", { sessionId: "two" });
    expect(kindOf()).toBe("casual_chat");
  });
});

it("tells requests for a plan from requests to change one", () => {
  // Storing also makes "s" the current session, which is the one the plan checks go by.
  const begin = (kind: TaskIntentKind) => {
    storeIntentClassification("s", makeClassification({ kind, confidence: 1, source: "fast_path" }));
  };
  // The pair reads: asks for a new plan, asks to change an existing one. Both may be false, but no
  // row expects both to be true.
  const table = (prompt: string) => [isXrayPlanRequest(prompt), isApplyReviewRevisionRequest(prompt)];

  begin("xray_architecture_recon");
  expect(table("Inspect all pages and make a master plan")).toEqual([true, false]);
  expect(table("x-ray it, then update the current blueprint with what you find")).toEqual([true, false]);
  expect(table("undo the x-ray plan")).toEqual([false, false]);
  expect(table("📌 Apply these Senior Architect Review findings to the x-ray plan")).toEqual([false, true]);
  expect(table("fold the findings into the plan")).toEqual([false, true]);
  expect(table("Update my plan with the review")).toEqual([false, true]);
  expect(table("Update my plan with the phone company")).toEqual([false, false]);
  expect(table("Apply the review comments on GitHub")).toEqual([false, false]);
  expect(table("")).toEqual([false, false]);
  begin("web_read_only_lookup");
  // The same words as above, but outside a recon session they count as a change to the plan.
  expect(table("x-ray it, then update the current blueprint with what you find")).toEqual([false, true]);
});

it("reads 200 kB of hostile text quickly", () => {
  for (const piece of ["add ", "add a", " ", "set ", "check if ", "create a ", "update the ", "every page ", "x.exe ", "\n"]) {
    const input = asked(`clone${piece.repeat(200_000 / piece.length)}`);
    // The wrapper is needed because the last check takes the bare prompt and the two others the
    // whole input.
    for (const read of [classifyIntentFastPath, classifyIntentOffline, ({ userPrompt }: typeof input) => isApplyReviewRevisionRequest(userPrompt)]) {
      expect(isQuick(() => read(input)), `${read.name} ${JSON.stringify(piece)}`).toBe(true);
    }
  }
});
