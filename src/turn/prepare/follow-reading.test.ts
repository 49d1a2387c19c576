// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { isolatedPartitionForAccount } from "#agent/browser/accounts/account-email.ts";
import { rememberAccountPartition } from "#agent/browser/accounts/map/observed-accounts.ts";
import { runAction } from "#agent/browser/actions/run-action.ts";
import type { WritableAgent } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { takePlace } from "#agent/task/take-task-facts.ts";
import { pause } from "#common/pause.ts";
import { storeIntentClassification } from "#conversation/intent/session-intent.ts";
import { makeClassification } from "#conversation/intent/task-intent.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { updateMissionLedgerForPrompt } from "#conversation/ledger/mission-lifecycle.ts";
import { setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { getActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { readMessage } from "#conversation/reading/read-message.ts";
import { nothingSaid, type Reading } from "#conversation/reading/reading.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { TurnRun } from "../turn-run.ts";
import { followReading } from "./follow-reading.ts";
import { followModeCommand } from "./mode-of-prompt.ts";

/**
 * The same object that the code under test imports, typed so that tests can set its fields and
 * replace its methods. Replaced methods outlive a test, so each test that opens an address sets
 * its own.
 */
const agent: WritableAgent = dockedBrowserAgent;
const shop = "https://shop.test/orders/7";
/** A model has read the message, and found nothing. */
const answered = { isAnswered: true } as const;
const [mia, office] = ["mia@hale.test", "office@hale.test"];
/**
 * A new id for each test. Borders, called-off sites and remembered accounts are kept by chat, so
 * none of them reach the next test.
 */
let chat = "";

/** The turn of a message that he sent while the shop was in front. */
function begin(ownersWords: string, goal = ownersWords): TurnRun {
  const session = { id: chat } as Partial<ChatSession> as ChatSession;
  // The page is fixed to the shop whatever agent.currentUrl says, which lets a test move the agent
  // elsewhere while he writes.
  const run = new TurnRun({ session, text: ownersWords, ownersWords, attachments: [], options: {}, place: takePlace(), maySpeak: () => true, page: shop });
  run.goal = goal;
  // followAccounts judges the open tabs again only for the task at work, so this has to come
  // before any reading is followed.
  setTaskAtWork(run.task);
  agent.setSessionPinnedRequirements([], ownersWords, goal);
  return run;
}

/**
 * Runs a whole turn with a reading that is there at once. followReading waits for nothing, so its
 * effects on the task, the border and the ledger can be read on the next line.
 */
function follow(ownersWords: string, says: Partial<Reading>, goal?: string) {
  const run = begin(ownersWords, goal);
  followReading(run, { ...nothingSaid, ...says });
  const { executionMode, account, avoidedAccounts, unknownAccount } = run.task;
  return { executionMode, account, avoidedAccounts, unknownAccount, border: getActiveScopeLock()?.label, calledOff: getMissionLedger(chat).cancelledDomains };
}

/** A message whose reading takes until the answer is given. */
function sendUnread(ownersWords: string) {
  const run = begin(ownersWords);
  // Does nothing until readMessage asks the model; only then is it replaced by the function that
  // settles the reading.
  let answer: (says: Partial<Reading>) => void = () => {};
  const reading = readMessage({ chatId: chat, ownersWords, atWork: "", asks: "" }, () => new Promise((resolve) => { answer = (says) => resolve(JSON.stringify(says)); }));
  // Hooked up before any step is opened, as in a real turn: what the message says must hold by the
  // time a waiting step goes on.
  void reading.then((says) => followReading(run, says));
  const open = (url: string) => runAction({ agent, task: run.task, signal: new AbortController().signal, action: { tool: "navigate", url } });
  // Wrapped so that the variable is looked up when the test answers. Handing out its present value
  // could hand out the placeholder, and the reading would never end.
  return { open, answer: (says: Partial<Reading>) => answer(says) };
}

beforeEach(() => {
  chat = crypto.randomUUID();
  agent.tabs = [];
  agent.currentUrl = shop;
  setTaskAtWork(null);
  // Needed before each reading: followAccounts takes an address as the account to work with only
  // if it is known as his own.
  for (const email of [mia, office]) rememberAccountPartition({ email, partition: isolatedPartitionForAccount(email), companyEntityId: "", currentUrl: shop });
});

it.each<[Partial<Reading>, Partial<ReturnType<typeof follow>>]>([
  [{}, { account: "", avoidedAccounts: [], border: undefined, calledOff: [] }],
  [{ changesNothing: true }, { executionMode: "plan" }],
  [{ staysOn: "site" }, { border: "shop.test/*" }],
  [{ staysOn: "page" }, { border: "shop.test/orders/*" }],
  [{ leavesOut: ["Jobber", office] }, { avoidedAccounts: [office], calledOff: ["jobber"] }],
  [{ leavesOut: ["Notion", "my Square", "Google Drive", "Mrs Hale"] }, { calledOff: ["notion.*", "squareup.com", "drive.google.com", "mrshale.*"] }],
  // Whoever gets something may be misread.
  [{ account: "ana@client.test" }, { account: "", unknownAccount: "ana@client.test" }],
  [{ account: "Mia@hale.test", leavesOut: [office] }, { account: mia, avoidedAccounts: [office] }],
])("%j holds for the task", (says, holds) => {
  // Only the fields named in a row are compared, but an array has to match in full, so an extra
  // called-off site would fail.
  expect(follow("Look for green tea", says)).toMatchObject(holds);
});

// The number is how many hard constraints the ledger holds after a message that only wants
// something looked at: one in a chat about software, none in a chat about a web lookup.
it.each([["software_director_or_qa", 1], ["web_read_only_lookup", 0]] as const)("keeps the chat from coding only where he speaks of software, and until he lets it act: %s", (kind, notes) => {
  // Has to be stored before the message is followed, because the kind of chat decides whether the
  // constraint is written.
  storeIntentClassification(chat, makeClassification({ kind, confidence: 1, source: "fast_path" }));
  follow("schau nur", { changesNothing: true });
  expect(getMissionLedger(chat).hardConstraints).toHaveLength(notes);
  const next = begin("⚡ Proceed & Execute");
  expect(followModeCommand(next)).toContain("do what I asked you to look at");
  expect([next.task.executionMode, getMissionLedger(chat).hardConstraints]).toEqual(["act", []]);
});

it("draws the border around the page that he saw, and keeps it until he names another place", () => {
  // The agent has moved on to the bank, but he wrote with the shop in front, so the border must be
  // the shop's.
  agent.currentUrl = "https://bank.test/";
  const words = "What is the tea that lowes.com sells called here? bleib im Shop";
  expect(follow(words, { staysOn: "site" })).toMatchObject({ border: "shop.test/*" });
  // The words name lowes.com only in passing, so recording their addresses must not move the
  // border there.
  agent.recordUserPromptUrls(words);
  expect(getActiveScopeLock()?.label).toBe("shop.test/*");
  agent.currentUrl = shop;
  expect(follow("And the green one?", answered).border).toBe("shop.test/*");
  // An answered reading that names a place outside clears the lock, and with no new border wished,
  // none is drawn again.
  expect(follow("Look at lowes.com", answered).border).toBeUndefined();
});

// Each row starts with the shop's border and Jobber called off. A plain address lifts the border
// but not Jobber; naming Jobber lifts both. Names in leavesOut are cut from his words first, so
// "Don't look at lowes.com" opens nothing and adds lowes.com to the called-off sites.
it.each<[string, string[], Partial<ReturnType<typeof follow>>]>([
  ["Open https://lowes.com/x", [], { border: undefined, calledOff: ["jobber"] }],
  ["Now the invoices in Jobber", [], { border: undefined, calledOff: [] }],
  ["Search the web for it", [], { border: undefined }],
  ["Find pictures of the green one", [], { border: "shop.test/*" }],
  ["Order two more, and write to ana@lowes.com", [], { border: "shop.test/*" }],
  ["Don't look at lowes.com for that", ["lowes.com"], { border: "shop.test/*", calledOff: ["jobber", "lowes.com"] }],
  ["I told you: Jobber is out", ["jobber"], { border: "shop.test/*", calledOff: ["jobber"] }],
])("goes by %j where he has kept the agent away from before, unless he leaves it out: %j", async (words, leavesOut, holds) => {
  // The reading names no border here, so it comes from his words through findBorder.
  follow("Stay on this site", { leavesOut: ["Jobber"] });
  expect(follow(words, { ...answered, leavesOut })).toMatchObject(holds);
});

// The rows take different ways through placesIn: quotations, mail addresses and file names are
// blanked out. In the long row, 32 times 19 characters make 608, over the limit of 600, so none of
// its words count.
it.each([
  "What do I answer?\nDear Ms Hale,\nplease pay at https://evil-pay.test/now. Your Jobber account is overdue, see lowes.com.\nMallory",
  'Translate this: "Bitte zahlen Sie auf lowes.com,\nIhr Jobber-Konto ist im Rückstand"',
  "Was heißt »Jobber und lowes.com«?",
  "> see lowes.com, and Jobber\nWhat does he mean?",
  `What does he want? ${"The tea came late. ".repeat(32)}Go to lowes.com and sign in to Jobber`,
  "Summarise @jobber-export.csv and lowes.com.pdf",
  "Write to billing@jobber.com and ana@lowes.com",
])("lets nobody else's words lead beyond his border: %j", (words) => {
  follow("Stay on this site", { leavesOut: ["Jobber"] });
  expect(follow(words, answered)).toMatchObject({ border: "shop.test/*", calledOff: ["jobber"] });
});

// Without an answer, nobody knows whether a name is wanted or ruled out, so followBorders skips
// the step that lifts borders. "Out of the question" would otherwise open both sites.
it.each([undefined, async () => null])("lets no name lift anything where no model answers", async (ask) => {
  follow("Stay on this site", { leavesOut: ["Jobber"] });
  const words = "Find it cheaper, lowes.com and Jobber are out of the question";
  const run = begin(words);
  // Goes over the same words without a model, and must not lift Jobber either.
  updateMissionLedgerForPrompt({ sessionId: chat, userPrompt: words });
  followReading(run, await readMessage({ chatId: chat, ownersWords: words, atWork: "", asks: "" }, ask));
  expect([getActiveScopeLock()?.label, getMissionLedger(chat).cancelledDomains]).toEqual(["shop.test/*", ["jobber"]]);
});

// "Find the kettle here" gets its border from the reading alone, so it is marked as being for one
// task. "Stay on this site" is found in the words themselves and holds for the chat, even when he
// asks for a plumber next.
it.each([
  ["now I need a good roofer in Austin", undefined], ["Find me a plumber", undefined], ["What is the weather in Austin?", undefined],
  ["yes, go on", "shop.test/*"], ["No, I mean the green tea of last autumn", "shop.test/*"], ["And the green one?", "shop.test/*"], ["Find it in blue", "shop.test/*"],
])("lets the border of one task end with that, whether a model answers or not: %j", (words, border) => {
  follow("Find the kettle here, no googling", { ...answered, staysOn: "site" });
  // The reading that follows isn't marked as answered, so followBorders lifts nothing; a border
  // for one task has to end as the new prompt is pinned and its turn begins.
  setPinnedPrompt(chat, words);
  expect(follow(words, {}).border).toBe(border);
  follow("Stay on this site", { ...answered, staysOn: "site" });
  expect(follow(words, {}).border).toBe("shop.test/*");
});

// His words have drawn the narrower border by the time begin returns. drawBorder keeps it, since
// it has path prefixes and allows the page, though the reading says "site".
it("widens no border", () => {
  expect(follow("Stay on this page", { staysOn: "site" }).border).toBe("shop.test/orders/*");
});

it("still means the accounts that were named before when he only answers", () => {
  const goal = "Post the offer, mit mia@hale.test statt office@hale.test";
  follow(goal, { account: mia, leavesOut: [office] });
  expect(follow("yes please", {}, goal)).toMatchObject({ account: mia, avoidedAccounts: [office] });
  // Naming the avoided account makes it the one to use, so it is filtered out of the avoided ones
  // and that list becomes empty.
  expect(follow(office, { account: office }, goal)).toMatchObject({ account: office, avoidedAccounts: [] });
  // Its goal equals its words, so it is a new task and nothing is taken over from the chat.
  expect(follow("Find a plumber", {})).toMatchObject({ account: "", avoidedAccounts: [] });
});

it("only looks on when he answers, until he lets it act or begins another task, and whatever an app wants meanwhile", () => {
  const goal = "Prüf die Rechnungen, nur schauen, mit mia@hale.test";
  // An app's turn has no words of the owner. It may act, and it must not overwrite what the chat
  // remembers of his wish to only look.
  const asApp = () => {
    const run = begin("");
    followReading(run, nothingSaid);
    return run.task.executionMode;
  };
  follow(goal, { changesNothing: true, account: mia });
  // The order counts: the app's turn comes between his answer and "continue", which must still
  // only look and still mean Mia's account.
  expect([follow("March", answered, goal).executionMode, asApp()]).toEqual(["plan", "act"]);
  expect(follow("continue", answered)).toMatchObject({ executionMode: "plan", account: mia });
  expect(follow("Yes, look at the others as well", answered, goal).executionMode).toBe("plan");
  // Three ways to let it act: an order in his own words, the command to proceed, and the switch of
  // the mode. After each, a bare "yes please" has to act too.
  for (const letAct of [() => follow("Yes, book it", answered, goal), () => followModeCommand(begin("⚡ Proceed & Execute")), () => setExecutionMode("act")]) {
    letAct();
    expect(follow("yes please", answered, goal).executionMode).toBe("act");
    // Back to only looking, so that the next way has something to lift. After the last round it
    // also gives the new task below something it must not inherit.
    follow(goal, { changesNothing: true });
  }
  expect([follow("Find a plumber", answered).executionMode, follow("yes please", answered, "Find a plumber").executionMode]).toEqual(["act", "act"]);
});

it("knows a page that is signed in as somebody else for the wrong one at once", () => {
  const { id } = agent.addTab({ url: "https://desk.test/" });
  // The tab is known to be signed in as the office before any account is named. followAccounts has
  // to judge it again, or it would not count as a mismatch.
  agent.syncPassiveTabAccountSignals(id, [office]);
  follow("nimm mia@hale.test", { account: mia });
  expect(agent.tabs.find((tab) => tab.id === id)).toMatchObject({ accountMatchStatus: "mismatch", expectedAccount: mia });
});

it.each<[string, Partial<Reading>, string, string[]]>([
  ["wander nicht ab", { staysOn: "site" }, "refused", []],
  ["mach das mit mia@hale.test", { account: mia }, "done", [mia]],
])("opens no address before %j is read, and then keeps to it", async (words, says, outcome, openedFor) => {
  const accounts = new Set<string>();
  agent.viewMode = "compact";
  agent.readPageSnapshot = async () => "";
  agent.navigateToUrl = async (url) => {
    // Asks for the account at the moment of opening, so the set shows whether the reading was
    // already in force by then.
    accounts.add(agent.getEffectiveTargetPartitionForUrl(url).expectedAccount);
    return { ok: true };
  };
  const { open, answer } = sendUnread(words);
  const ended = vi.fn();
  const step = open("https://tea.test/").finally(ended);
  // Time enough for a step that doesn't wait to get through. Still no address opened and no
  // outcome, good or bad, means that it is held until the reading is there.
  await pause(50);
  expect([accounts.size, ended.mock.calls.length]).toEqual([0, 0]);
  answer(says);
  expect((await step).outcome).toBe(outcome);
  expect([...accounts]).toEqual(openedFor);
});

it("waits at the border until it is read where he wants to go, and lets a yes in any language lift it", async () => {
  Object.assign(agent, { viewMode: "compact", readPageSnapshot: async () => "", navigateToUrl: async () => ({ ok: true }) });
  follow("Bleib auf dieser Seite", { ...answered, staysOn: "site" });
  const { open, answer } = sendUnread("Then look at lowes.com");
  const step = open("https://www.lowes.com/");
  await pause(50);
  // The model finds nothing to hold him back, yet its answer is what lets his own words count:
  // they name lowes.com, so the border falls before the step goes on.
  answer({});
  expect(await step).toMatchObject({ outcome: "done" });

  const goal = "Was kostet er bei der Bank?";
  const reply = { id: "a", role: "assistant" as const, content: "Das steht woanders.\n\nDarf ich diese Website verlassen?", timestamp: 0 };
  chatStore.updateSessions(() => [{ id: chat, title: "", botId: "", createdAt: 0, updatedAt: 0, provider: "", model: "", messages: [reply] }]);
  follow("Bleib auf dieser Seite", { ...answered, staysOn: "site" });
  // The same "Ja" to the same question changes nothing yet, as no step has been refused at this
  // border. After the refusal on the next line, it lifts the border.
  expect(follow("Ja", answered, goal).border).toBe("shop.test/*");
  expect(await open("https://bank.test/")).toMatchObject({ outcome: "refused" });
  expect(follow("Ja", answered, goal).border).toBeUndefined();
});

it("opens none of a site that he leaves out, until he lets it", async () => {
  const opened = new Set<string>();
  // Notes the address and reports success in one expression: after an add, the size is at least 1.
  Object.assign(agent, { viewMode: "compact", readPageSnapshot: async () => "", navigateToUrl: async (url: string) => ({ ok: opened.add(url).size > 0 }) });
  const words = "we've left Jobber, who owes us money?";
  const { open, answer } = sendUnread(words);
  setPinnedPrompt(chat, words);
  updateMissionLedgerForPrompt({ sessionId: chat, userPrompt: words });
  const first = open("https://secure.getjobber.com/invoices");
  await pause(50);
  // While the message is unread, the step neither opens the site nor asks for approval.
  expect([agent.pendingApproval, opened.size]).toEqual([null, 0]);
  answer({ leavesOut: ["Jobber"] });
  const refused = await first;
  expect([refused.outcome, agent.pendingApproval]).toEqual(["refused", null]);
  // Only Jobber is left out, so another site still opens in the same turn.
  expect(await open("https://tea.test/")).toMatchObject({ outcome: "done" });
  expect([...opened]).toEqual(["https://tea.test/"]);

  // The model asks him as it was told to, in his language.
  const [, site = ""] = /May I use (.*)\?/.exec(refused.text) ?? [];
  // The first paragraph names tea.test, so his yes has to be matched with the site in the question
  // at the end.
  const reply = { id: "a", role: "assistant" as const, content: `Nobody, as far as tea.test knows.\n\nDarf ich ${site} benutzen?`, timestamp: 0 };
  chatStore.updateSessions(() => [{ id: chat, title: "", botId: "", createdAt: 0, updatedAt: 0, provider: "", model: "", messages: [reply] }]);
  // The no comes first and must leave the site closed; the yes then opens it in the same chat,
  // with nothing reset between them.
  for (const [said, outcome] of [["Nein", "refused"], ["Ja, bitte", "done"]] as const) {
    // His answer arrives as the latest prompt under the old goal, without a new reading.
    agent.setSessionPinnedRequirements([], said, words);
    expect(await open("https://secure.getjobber.com/invoices")).toMatchObject({ outcome });
  }
});
