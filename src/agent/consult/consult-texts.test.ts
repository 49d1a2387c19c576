/*
 * Checks the plain-text side of a consultation: the prompt that goes out, the form in which an
 * answer reaches the model, the provider that an address or name stands for, and the signs that a
 * page is blocked. Each case passes strings in and inspects what comes back, so the cases share no
 * state and need no order.
 */
import { expect, it } from "vitest";
import { detectBlockedWebAiTab } from "./chat/blocked-tab.ts";
import { defaultWebAiChatUrl, detectWebAiProvider } from "./chat/find-provider.ts";
import { formatConsultAnswerInline } from "./consult-answer.ts";
import { buildConsultPrompt } from "./consult-prompt.ts";

it("leaves small files whole, and cuts the middle out of what is too long", () => {
  // The two names that begin with ".env" differ on purpose: .environment.ts is ordinary source and
  // goes along, while the content of .env.local must never reach the prompt.
  const files = [
    { path: "src/a.ts", content: "a".repeat(100) },
    { path: "docs/b.md", content: "b".repeat(5000) },
    { path: "src/.environment.ts", content: "export const stage = 1;" },
    { path: "data.json", content: "c".repeat(500_000) },
    { path: "config/.env.local", content: "KEY=hidden" },
  ];
  const prompt = buildConsultPrompt({ question: "Is it sound?", files });
  expect(prompt.length).toBeLessThanOrEqual(180_000);
  expect(prompt).toContain("Begin line 1 of your reply");
  expect(prompt).toContain(`\`\`\`ts\n${"a".repeat(100)}\n\`\`\``);
  expect(prompt).toContain(`\`\`\`markdown\n${"b".repeat(5000)}\n\`\`\``);
  // Of 500,000 characters at least 140,000 stay at the start and 20,000 at the end, which together
  // with the other files has to fit into 180,000.
  expect(prompt).toMatch(/c{140000,}\n\/\* \.\.\. \[Truncated \d+ chars for prompt budget\] \.\.\. \*\/\nc{20000,}\n```$/);
  expect(prompt).not.toContain("hidden");
  expect(prompt).toContain("stage = 1");
  // A file that holds a fence of three backticks needs one of four around it, or its own fence
  // would end the block early.
  const readme = "# Tea\n```sh\nnpm start\n```\nThen open it.";
  expect(buildConsultPrompt({ question: "Is it sound?", files: [{ path: "README.md", content: readme }] })).toContain(`\`\`\`\`markdown\n${readme}\n\`\`\`\``);
  // The key is longer than the whole budget. If the middle were cut out before the key is
  // recognised, the tail would be left without its prefix and slip through.
  const withLongKey = [{ path: "notes.txt", content: `sk_live_${"Q7".repeat(200_000)}` }];
  expect(buildConsultPrompt({ question: "Is it sound?", files: withLongKey })).not.toContain("Q7");
  // Without files the prompt is the bare question, with nothing around it; only the key is
  // replaced.
  expect(buildConsultPrompt({ question: "Say VERDICT: first. My key is sk-live0123456789abcdefghij" })).toBe("Say VERDICT: first. My key is [REDACTED_SECRET_1]");
});

it("shows the model an answer whole up to its budget, then start, end and headings", () => {
  const show = (fullMarkdown: string) => formatConsultAnswerInline({
    provider: "claude", url: "https://claude.ai/chat/1", fullMarkdown, savedFilePath: "docs/a.md", elapsedMs: 61_200, maxInlineChars: 2000,
  });
  // The heading line has 11 characters with its line break, so 11 + 1989 meets the budget of 2000
  // exactly and nothing is cut.
  const answer = `# Findings\n${"x".repeat(1989)}`;
  expect(show(answer)).toMatch(/COMPLETE — 2000 chars, 2 lines in 61\.2s\][\s\S]+--- FULL CLAUDE RESPONSE ---\n\n# Findings/);
  // The fenced block and the full stop add 24 characters, which is enough to force a cut. The "#"
  // line inside the fence is a shell comment and must not be listed as a heading.
  const cut = show(`${answer.replace("# Findings\n", "# Findings\n```sh\n# Install it\n```\n")}.`);
  expect(cut).toContain("  - L1: # Findings");
  expect(cut).not.toMatch(/L\d+: # Install/);
  expect(cut).toContain('"filePath":"docs/a.md"');
  expect(cut.length).toBeLessThan(2400);
  expect(cut.endsWith("x.")).toBe(true);
  expect(show(" ")).toContain("No visible Markdown answer");
  // With no file to read on in, the text must not point the model to the tool for it.
  const unsaved = formatConsultAnswerInline({ provider: "claude", url: "https://claude.ai/chat/1", fullMarkdown: "x".repeat(20_000) });
  expect(unsaved).toContain("saved in no file");
  expect(unsaved).not.toContain("read_code_range");
});

// A subdomain belongs to its provider, but a host that merely starts with a provider's name does
// not.
it.each([
  ["https://gemini.google.com/app/1a2b3c4d", "gemini", "https://gemini.google.com/app/1a2b3c4d"],
  ["share.chatgpt.com", "chatgpt", "https://chatgpt.com/"],
  ["https://chatgpt.com.evil.test/", undefined, "https://chatgpt.com.evil.test/"],
  ["my claude", undefined, "https://claude.ai/new"],
  ["deepseek", undefined, "https://gemini.google.com/app"],
])("%s is a page of %s, and stands for %s", (text, provider, page) => {
  expect(detectWebAiProvider(text)).toBe(provider);
  expect(defaultWebAiChatUrl(text)).toBe(page);
});

// A limit blocks the tab only if the chat stops answering; one that just switches models does not.
// "Sign in" counts on a nearly empty page, but not after 1350 characters of conversation.
it.each([
  ["Hello Ana", "https://accounts.google.com/v3/signin", "signed_out"],
  ["You’ve reached your usage limit.", "https://claude.ai/new", "usage_limit"],
  ["Weekly limit reached ∙ resets Monday", "https://claude.ai/new", "usage_limit"],
  ["You've hit your limit · resets 3pm", "https://claude.ai/new", "usage_limit"],
  ["You've reached your limit for GPT-5. Responses will use another model.", "https://chatgpt.com/", undefined],
  ["Hello", "https://chat.deepseek.com/sign_in", "signed_out"],
  ["Hello", "https://auth.openai.com/authorize?client=1", "signed_out"],
  ["You have reached the end of the list", "https://claude.ai/new", undefined],
  ["Sign in to continue", "https://chatgpt.com/", "signed_out"],
  [`${"An old answer. ".repeat(90)} Sign in to continue`, "https://chatgpt.com/", undefined],
])("%s at %s: %s", (text, url, reason) => {
  expect(detectBlockedWebAiTab(text, url)).toMatchObject(reason ? { blocked: true, reason } : { blocked: false });
});
