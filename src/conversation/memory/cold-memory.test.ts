// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { TaskCapsule } from "#common/operations/chat-archive-operations.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { localDay } from "#common/text/local-day.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { updateMissionLedgerForPrompt } from "../ledger/mission-lifecycle.ts";
import { chatStore, findSession } from "../session/chat-store.ts";
import type { ChatMessage, ChatSession, ListedChat } from "../session/chat-types.ts";
import { getColdArchive } from "./cold-archive.ts";
import { evictOverflowMessages, evictToColdStorage } from "./cold-eviction.ts";
import { findArchivedFiles, recallColdContext, searchColdHistory } from "./cold-recall.ts";
import { filterInContextMessages } from "./context-filter.ts";
import { evaluateRecallGate } from "./recall-gate.ts";
import { buildCapsuleIndexBlock, buildColdRecallBlock } from "./recall-blocks.ts";
import { buildTaskCapsule } from "./task-capsule.ts";

/**
 * Built from local date parts, so the days and times expected further down, such as "2026-01-02
 * 03:04", come out the same in every time zone.
 */
const start = new Date(2026, 0, 2, 3, 4).getTime();
/**
 * Even numbers are the owner's messages, odd ones the replies. Timestamps lie one millisecond
 * apart, which keeps the order but leaves a whole test chat within the same minute.
 */
const message = (index: number, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: `m${index}`, role: index % 2 ? "assistant" : "user", content: `Text number ${index}`, timestamp: start + index, ...more,
});
/**
 * Two calls with the same count give equal messages with ids from m0 up, so a test can compare
 * what is left in a chat with a fresh copy.
 */
const chat = (count: number, id = "chat"): ChatSession => ({
  id, title: id, botId: "b", createdAt: 1, updatedAt: 1, provider: "gemini", model: "m",
  messages: Array.from({ length: count }, (_, index) => message(index)),
});
const capsule = (more: Partial<TaskCapsule>): TaskCapsule => ({
  missionId: "msn_1", sessionId: "chat", goalSummary: "Back up", domainScope: "", artifactPaths: [], keyFacts: [],
  finalSummarySnippet: "Done", messageCount: 3, archivedAt: start, ...more,
});
const idsOf = (messages: readonly ChatMessage[]) => messages.map(({ id }) => id);
/** Puts a chat into the store; gives what is left of it there. */
async function cut(session: ChatSession, evict: (session: ChatSession) => Promise<void>): Promise<ListedChat | undefined> {
  // Replaces the whole list, so no chat of an earlier test is left in the store. The archive isn't
  // emptied here, which is why tests that read it use a chat id of their own.
  chatStore.updateSessions(() => [session]);
  await evict(session);
  return findSession(session.id);
}

// Without a bridge, getColdArchive falls back to the page's own archive. Tests that set a fake
// shell rely on this to have it gone again before the next one.
beforeEach(() => setShellBridge(null));

describe("evicting", () => {
  // The window is 40 messages: a chat of 40 stays as it is, and of 45 the first five go. One of
  // these, m1, is an old receipt, so it leaves the chat without being archived and
  // coldMessageCount rises by 4, not 5.
  it("keeps the warm window, drops old receipts and archives the rest once", async () => {
    expect(await cut(chat(40), evictOverflowMessages)).toEqual(chat(40));
    const session = chat(45, "once");
    session.messages[1] = message(1, { isColdReceipt: true });
    // The second round puts the uncut chat back and evicts the same messages again. The total of 4
    // below shows that the archive holds them once all the same.
    for (let time = 0; time < 2; time++) {
      expect(await cut(session, evictOverflowMessages)).toMatchObject({ coldMessageCount: 4, messages: chat(45).messages.slice(5) });
    }
    // The archive holds m0, m2, m3 and m4. Skipping one and taking two leaves one over, hence
    // hasMore.
    const page = await getColdArchive().loadPage({ sessionId: "once", offset: 1, limit: 2 });
    expect({ ...page, messages: idsOf(page.messages) }).toEqual({ messages: ["m2", "m3"], hasMore: true, totalColdCount: 4 });
  });

  it("sums up what the old messages were about, not what the chat has come to since", async () => {
    const session = chat(42, "moved_on");
    session.messages[0] = message(0, { content: "Export the clients from Jobber" });
    // The ledger now speaks of Stripe, while the two messages beyond the window, m0 and m1, are
    // about Jobber. The capsule must take its goal and domain from them, so the eviction blanks
    // the mission's fields in the ledger first.
    updateMissionLedgerForPrompt({ sessionId: session.id, userPrompt: "Look up this year's payouts in Stripe" });
    await cut(session, evictOverflowMessages);
    const { capsules } = await getColdArchive().getCapsules({ sessionId: session.id });
    expect(capsules).toMatchObject([{ goalSummary: "Export the clients from Jobber", domainScope: "jobber" }]);
  });

  // Columns are the wanted tail, the messages before and those left, the receipt included. No tail
  // means 8, so 8 + 1 = 9; a tail of 2 is raised to 4, giving 5; 20 is lowered to 12, giving 13.
  // With 10 messages only two would go, too few for a receipt, and the overflow rule then finds
  // nothing beyond its window.
  it.each([[undefined, 12, 9], [2, 12, 5], [20, 15, 13], [undefined, 10, 10]])(
    "after a task, a tail of %s leaves of %i messages %i",
    async (warmTailCount, count, left) => {
      const after = await cut(chat(count), (session) => evictToColdStorage({ session, warmTailCount, finalSummaryText: "All **exported**" }));
      expect(after?.messages).toHaveLength(left);
      if (left === count) return;
      // The receipt is itself one of the messages left, so the archived number is count - left +
      // 1: for the first row 12 - 9 + 1 = 4.
      expect(after?.messages?.[0]).toMatchObject({
        isColdReceipt: true,
        content: `📦 **Archived Task**: "Text number 0" • ${count - left + 1} earlier messages moved to Cold Storage *(scroll up to view)*`,
      });
    },
  );
});

it("sums a task up", () => {
  const messages = [
    message(0, { content: "Export the  clients\nof jobber to C:\\data\\clients.csv", missionId: "msn_7" }),
    message(1, { content: "## Saved\n> 1,234 clients and $50.25 in `out/report-1.json`. <vyra_speak mode=\"x\">Done!</vyra_speak>" }),
  ];
  // With neither a ledger nor a final text given, everything here is drawn from the messages:
  // white space is collapsed, Markdown signs are dropped, and what stands in the speech tag stays
  // out of the snippet.
  expect(buildTaskCapsule({ sessionId: "summed", messages })).toMatchObject({
    missionId: "msn_7", goalSummary: "Export the clients of jobber to C:\\data\\clients.csv", domainScope: "jobber", messageCount: 2,
    artifactPaths: ["C:\\data\\clients.csv", "out/report-1.json"], keyFacts: ["1,234 clients", "$50.25"],
    finalSummarySnippet: "Saved 1,234 clients and $50.25 in out/report-1.json.",
  });
});

it("keeps what it tells the model within its budgets", () => {
  const long = "word ".repeat(200);
  const capsules = ["a", "b", "c", "d"].map((missionId) => capsule({ missionId, goalSummary: long, finalSummarySnippet: long, keyFacts: [long, long] }));
  const index = buildCapsuleIndexBlock(capsules);
  expect(index.length).toBeLessThanOrEqual(900);
  // Capsules come oldest first, so when the budget runs out the last one, d, must still be there
  // and the first, a, is given up. An empty domain is shown as "general".
  expect(index).toContain('• [d | general | 2026-01-02]: "word');
  expect(index).not.toContain("[a |");
  // The called-off domain matches whatever its capitals. With its only capsule gone the block is
  // empty, not a heading without entries.
  expect(buildCapsuleIndexBlock([capsule({ domainScope: "Jobber" })], ["jobber"])).toBe("");

  // Eight hits of 1,000 characters each are far more than the 2,400 that the block may take.
  const hits = Array.from({ length: 8 }, (_, number) => ({ message: message(number, { content: long }), score: 1 }));
  const recall = buildColdRecallBlock(hits, "temporal_recall_cue");
  expect(recall.length).toBeLessThanOrEqual(2400);
  expect(recall).toContain("• [ASSISTANT @ 2026-01-02 03:04]: word word");
  expect(buildColdRecallBlock([], "any")).toBe("");
});

// An undefined reason falls back to the parameter's default, so those rows expect the archive to
// stay shut.
it.each([
  ["", undefined],
  ["Export the clients again", undefined],
  ["What should we do next?", undefined],
  ["How do I center a div?", undefined],
  ["How many clients are in Jobber?", undefined],
  ["Write to the clients of jobber", undefined],
  ["Reconcile the accounts in QuickBooks", "positive_archived_domain_reference"],
  ["Don't open QuickBooks, write the letter", undefined],
  ["Open clients-2025.csv", "positive_archived_domain_reference"],
  ["Open a.csv", undefined],
  ["What did we decide about the fence?", "temporal_recall_cue"],
  ["Send the quote from last week", "temporal_recall_cue"],
  ["What does our bookkeeper cost?", "temporal_recall_cue"],
  ["When is Maria's birthday?", "temporal_recall_cue"],
  ["What's the weather when it's warm?", undefined],
  ["Pick up where we left off with the brochure", "temporal_recall_cue"],
  ["Send Anna the offer you wrote for her", "temporal_recall_cue"],
  ["Write the offer that you send to Anna", undefined],
  ["Use the address I gave you", "temporal_recall_cue"],
  ["Show me the list of suppliers again", "temporal_recall_cue"],
  ["Book the usual table", "temporal_recall_cue"],
])("lets the archive in for %j: %s", (userPrompt, reason = "blocked_shared_keywords_only") => {
  // Jobber is also the active domain below, so naming it opens nothing, while QuickBooks is found
  // only in the archive and does. A file is recognised by its name without folder or capitals, yet
  // "a.csv" isn't enough, though a capsule lists it.
  const capsules = [
    capsule({ domainScope: "jobber", artifactPaths: ["C:\\data\\Clients-2025.csv", "/tmp/a.csv"] }), capsule({ domainScope: "quickbooks" }),
  ];
  expect(evaluateRecallGate({ userPrompt, activeDomainScope: " Jobber ", capsules }).reason).toBe(reason);
});

it("brings an old fact back for a question in other words, from the archive and from the chat itself", async () => {
  const session = { ...chat(60, "facts"), messages: chat(60).messages };
  // Of 60 messages the first 20 are archived, this one among them. The question below says
  // "bookkeeper" and "cost", words that don't occur here.
  session.messages[3] = message(3, { content: "Our accountant Maria charges 85 dollars an hour." });
  const suppliers = Array.from({ length: 40 }, (_, index) => `Supplier ${index}, phone 555-${index}`).join("\n");
  // The plumber stands between two runs of 40 suppliers, so an excerpt that kept just the start of
  // the message would miss him.
  session.messages[5] = message(5, { content: `${suppliers}\nPlumber Okoro, phone 777\n${suppliers}` });
  // This one stays in the chat, but before the last 8 messages that a request carries. It is found
  // because searchChat ranks that part of the chat along with the archive's hits.
  session.messages[30] = message(30, { content: "The wifi password at the shop is maple-42." });
  await cut(session, evictOverflowMessages);
  const ask = (userPrompt: string) => recallColdContext({ sessionId: "facts", userPrompt });
  expect((await ask("What does our bookkeeper cost?")).ephemeralRecallBlock).toContain("Maria charges 85");
  expect((await ask("How do we log on to the internet?")).ephemeralRecallBlock).toContain("maple-42");
  expect((await ask("What was the plumber's phone number?")).ephemeralRecallBlock).toContain("Plumber Okoro, phone 777");
  expect((await ask(`What did we talk about on ${localDay(start)}?`)).ephemeralRecallBlock).toContain("phone 555-1");
  // The word "accountant" is in the archive, but a shared word alone doesn't open the gate. The
  // index of capsules is given even so.
  const other = await ask("Write a letter to the accountant");
  expect(other).toMatchObject({ ephemeralRecallBlock: "", capsuleIndexBlock: expect.stringContaining("20 cold msgs") });

  expect(await searchColdHistory({ sessionId: "facts", query: "bookkeeper" })).toMatch(/^\[COLD STORAGE SEARCH RESULTS FOR "bookkeeper" \(1 hit\(s\) across 20 archived messages\)\]:\n\n</);
  expect(await searchColdHistory({ sessionId: "facts", query: "zebra" })).toBe(
    '[COLD STORAGE SEARCH ("zebra")]: 0 matching archived messages found (20 total messages in Cold Storage).',
  );
});

it.each<[string, Partial<ChatMessage>]>([
  ["a reply that is still being written", { isStreaming: true }],
  ["a plan that waits for the owner's yes", { planArtifacts: [{ requiresApproval: true } as PlanSummary] }],
])("leaves %s in its chat, and what was said since", async (what, more) => {
  const session = { ...chat(20, what), messages: chat(20).messages };
  // The tail of 8 alone would let m0 to m11 go. A reply being written cuts that list off at m5; an
  // open plan widens the tail to 15 messages. Either way only m0 to m4 leave.
  session.messages[5] = message(5, more);
  const after = await cut(session, (current) => evictToColdStorage({ session: current }));
  // The first message is the new receipt, so it is skipped.
  expect(idsOf(after?.messages ?? []).slice(1)).toEqual(idsOf(session.messages.slice(5)));
});

it("finds a file that came with an archived message by its name", async () => {
  const session = { ...chat(60, "files"), messages: chat(60).messages };
  const lease = { id: "lease", name: "Lease.pdf", mimeType: "application/pdf", kind: "pdf" as const, sizeBytes: 1, extractedText: "No pets." };
  session.messages[4] = message(4, { attachments: [lease] });
  await cut(session, evictOverflowMessages);
  expect(await findArchivedFiles("files", "Does the lease allow pets?")).toMatchObject([{ id: "m4", attachments: [lease] }]);
  // "Pets" stands in the file's text, not in its name, and only the name counts here.
  expect(await findArchivedFiles("files", "Do they allow pets?")).toEqual([]);
  // The name of this file tells nothing, so it must be found through the words of the message it
  // came with, and be handed on as withDocument because it has extracted text.
  session.messages[6] = message(6, { content: "When does our flat's contract end?", attachments: [{ ...lease, name: "Scan 12.pdf" }] });
  await cut({ ...session, id: "scans" }, evictOverflowMessages);
  expect(await recallColdContext({ sessionId: "scans", userPrompt: "What does our contract say about pets?" })).toMatchObject({ withDocument: { id: "m6" } });
});

it("hides messages about a site that was called off, but not those with an everyday word that is also a site's name", async () => {
  // One fake serves all three operations, since getColdArchive uses the shell only when append,
  // loadPage and search are all there.
  const search = vi.fn(async () => ({ hits: [], capsules: [], totalColdCount: 0 }));
  setShellBridge({ isDesktopShell: true, chatColdAppend: search, chatColdLoadPage: search, chatColdSearch: search } as unknown as ShellBridge);
  await searchColdHistory({ sessionId: "names", query: "my booking with Ana", excludedDomains: ["stripe", "booking.*"] });
  expect(search).toHaveBeenCalledWith(expect.objectContaining({ excludedDomains: ["stripe"] }));
});

it("leaves out of the context what belongs elsewhere", () => {
  const kept = [message(0), message(1, { missionId: "a", missionDomainScope: "Jobber", projectId: "p" })];
  // Each of these has one mark that m0 and m1 lack. The last two carry no domain, so theirs has to
  // be read from their words.
  const left = [
    message(2, { error: true }), message(3, { content: " " }), message(4, { role: "system" }), message(5, { isRoutedReceipt: true }),
    message(6, { missionId: "b" }), message(7, { projectId: "q" }), message(8, { companyEntityId: "d" }),
    message(9, { content: "Sign in to Stripe" }), message(10, { content: "Reconcile QuickBooks" }),
  ];
  const filter = {
    activeMissionId: "a", activeDomainScope: "jobber", activeProjectId: "p", activeCompanyEntityId: "c", cancelledDomains: ["STRIPE"],
  };
  expect(filterInContextMessages({ messages: [...kept, ...left], ...filter })).toEqual(kept);
});

// Keep this test last among those that evict: the refusal starts a pause of a minute for all
// chats, held in the module, during which nothing is archived.
it("takes nothing out of a chat that no archive takes, nor what is written meanwhile", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const session = chat(20, "kept");
  const writing = async () => {
    const evicted = evictToColdStorage({ session });
    // Written while the archive's answer is still awaited. The cut must therefore work on the chat
    // as it is by then: 8 kept, the receipt and this one make 10.
    chatStore.appendMessages("kept", message(20));
    await evicted;
  };
  expect((await cut(session, writing))?.messages).toHaveLength(10);
  const refuse = vi.fn(() => Promise.reject(new Error("The disk is full.")));
  setShellBridge({ isDesktopShell: true, chatColdAppend: refuse, chatColdLoadPage: refuse, chatColdSearch: refuse } as unknown as ShellBridge);
  expect((await cut(session, writing))?.messages).toEqual(chat(21).messages);
  await cut(session, writing);
  // The third eviction falls into the pause after the failure, so it returns before asking the
  // archive again.
  expect(refuse).toHaveBeenCalledTimes(1);
});
