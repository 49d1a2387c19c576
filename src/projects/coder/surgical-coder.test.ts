// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { localModelHost } from "#models/local/local-model-host.ts";
import { runLocalJsonStep } from "#models/local/local-step.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { findLineMeant } from "./find-line-meant.ts";
import { runLocalSurgicalCoderTask } from "./surgical-coder.ts";

// Replaces the model step with a mock, so each test decides what the model answers.
vi.mock("#models/local/local-step.ts");

const request = { taskId: "t1", milestoneTitle: "Raise the discount", targetFilePath: "prices.ts", acceptanceCriteria: ["It is 20 %"] };
const gate = { ok: true, language: "typescript", command: "tsc --noEmit", stdout: "Fine.", stderr: "", slicedContext: [] };
const shell = {
  coderReadFileOutline: vi.fn(async () => ({ ok: true as const, symbols: [{ kind: "function", name: "priceOf", startLine: 500, endLine: 520 }] })),
  coderReadCodeRange: vi.fn(async () => ({ ok: true as const, content: "const discount = 10;", totalLines: 900 })),
  coderApplySurgicalEdit: vi.fn(),
  coderRunMultilangVerifier: vi.fn(),
};
const isOnline = vi.spyOn(localModelHost, "probeOllamaAndHardware");
const reply = (parsedJson: unknown) => ({ ok: true, text: "", model: "m", parsedJson });
/**
 * Attempts count from 1 and recorded calls from 0. An attempt that was not made gives an empty
 * text.
 */
const promptOf = (attempt: number) => vi.mocked(runLocalJsonStep).mock.calls[attempt - 1]?.[0].userPrompt ?? "";

// Clearing the mocks forgets their calls, but a test may also have changed their lasting answers,
// so these are set again here.
beforeEach(() => {
  vi.clearAllMocks();
  setShellBridge(shell as unknown as ShellBridge);
  isOnline.mockResolvedValue({ ...localModelHost.getProfile(), ollamaOnline: true, recommendedOllamaModel: "coder:7b" });
  // The replacement comes as a list on purpose: the edits in these tests pass only if lists are
  // joined to text.
  vi.mocked(runLocalJsonStep).mockResolvedValue(reply({ searchBlock: "10", replaceBlock: ["20"] }));
  shell.coderApplySurgicalEdit.mockResolvedValue({ ok: true });
  shell.coderRunMultilangVerifier.mockResolvedValue(gate);
});

it("mends at the second try what the compiler told of the first", async () => {
  const slicedContext = [{ filePath: "checkout.ts", errorLine: 2, snippet: "2: total" }];
  shell.coderRunMultilangVerifier.mockResolvedValueOnce({ ...gate, ok: false, stderr: "checkout.ts:2: no number", slicedContext });
  // Only the first read gives this content; the second falls back to the shell's usual line, as if
  // the first edit had changed the file.
  shell.coderReadCodeRange.mockResolvedValueOnce({ ok: true, content: "const discount = ten;", totalLines: 900 });
  expect(await runLocalSurgicalCoderTask(request)).toMatchObject({
    ok: true, attemptsUsed: 2, compilerVerified: true, verifierOutput: "Fine.",
    summary: "✅ Local coder:7b patched prices.ts and passed tsc --noEmit on attempt #2.",
  });
  // The symbol at 500 less 50 lines gives 450, and 200 lines further is 650.
  expect(shell.coderReadCodeRange).toHaveBeenCalledWith(expect.objectContaining({ startLine: 450, endLine: 650 }));
  expect(promptOf(1)).not.toContain("PREVIOUS COMPILER ERROR");
  // Each prompt must show the file as it was read for that attempt, and not a copy from before the
  // first edit.
  expect([promptOf(1), promptOf(2)].map((prompt) => /const discount.*/.exec(prompt)?.[0])).toEqual(["const discount = ten;", "const discount = 10;"]);
  expect(promptOf(2)).toContain("[PREVIOUS COMPILER ERROR TO FIX IMMEDIATELY]:\ncheckout.ts:2: no number");
  expect(promptOf(2)).toContain("[EXACT LINES AROUND COMPILER ERROR]:\ncheckout.ts (line 2):\n2: total");
});

it("goes on without what the host can't tell, and gives its reason to the next try", async () => {
  shell.coderReadFileOutline.mockRejectedValueOnce(new Error("The host was away."));
  // The rejected check counts as a failed one: its message takes the place of the compiler's error
  // in the second prompt.
  shell.coderRunMultilangVerifier.mockRejectedValueOnce(new Error("The host was away."));
  expect(await runLocalSurgicalCoderTask(request)).toMatchObject({ ok: true, attemptsUsed: 2 });
  expect(promptOf(1)).toContain("(New or unindexed file)");
  expect(promptOf(2)).toContain("The host was away.");
});

it("changes nothing without a whole edit, and without a model here", async () => {
  // Without a replacement the answer does not fit the schema, so both attempts end before the
  // edit.
  vi.mocked(runLocalJsonStep).mockResolvedValue(reply({ searchBlock: "10" }));
  expect(await runLocalSurgicalCoderTask(request)).toMatchObject({ ok: false, attemptsUsed: 3 });
  expect(shell.coderApplySurgicalEdit).not.toHaveBeenCalled();
  // Offline, the loop does not run at all. No error was gathered either, so the summary falls back
  // to its default reason.
  isOnline.mockResolvedValue({ ...localModelHost.getProfile(), ollamaOnline: false });
  expect(await runLocalSurgicalCoderTask(request)).toMatchObject({
    ok: false, attemptsUsed: 1, executedBy: "cloud_gemini_flash", summary: "⚠️ Vyra-Coder could not verify patch for prices.ts: Pending live editor session.",
  });
});

it.each([
  ["Round the total with tax to cents", 3],
  ["Let priceOf() give 5 for each pack", 4],
  ["Free delivery begins at 60", 2],
  ["Mend the footer", undefined],
])("finds the place in a long file that %j is about", async (task, line) => {
  const content = "priceOf(3);\nconst freeDelivery = 50;\nfunction totalWithTax(sum) {}\nfunction priceOf(packs) {}\n";
  shell.coderReadCodeRange.mockResolvedValueOnce({ ok: true, content, totalLines: 5 });
  shell.coderReadFileOutline.mockResolvedValueOnce({ ok: true, symbols: [3, 4].map((startLine) => ({ kind: "function", name: "", startLine, endLine: startLine })) });
  expect(await findLineMeant("prices.ts", task)).toBe(line);
});
