// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { localModelHost } from "#models/local/local-model-host.ts";
import { draftAddonCandidatePlaybook } from "./addon-candidate.ts";

const request = {
  domain: " www.Books.test", urlPathPattern: "/invoices", addonName: "Books", intentCategory: "Invoicing", intentSummary: "Export invoices",
  domSnapshotText: `[#1] Export${".".repeat(5000)}END`,
};

it.each([
  [{ ok: false, text: "", reason: "timeout" }, "timeout"],
  [{ ok: true, text: "" }, "local_moe_draft_failed"],
  [{ ok: true, text: "I can't." }, "no_json_in_moe_output"],
  [{ ok: true, text: "{steps: export}" }, "invalid_moe_json"],
  [{ ok: true, text: '{"steps":[]}' }, "empty_draft_steps"],
])("says why the local model's answer %j is no draft", async (answer, reason) => {
  vi.spyOn(localModelHost, "runLocalOllamaStep").mockResolvedValue({ model: "gemma", ...answer });
  expect(await draftAddonCandidatePlaybook(request)).toEqual({ ok: false, modelUsed: "gemma", reason });
});

it("drafts a way that nothing has proved yet", async () => {
  const ask = vi.spyOn(localModelHost, "runLocalOllamaStep")
    .mockResolvedValue({ ok: true, model: "gemma", text: 'Here: {"steps":[{"action":"click","exactText":"Export"}]} Done.' });
  expect(await draftAddonCandidatePlaybook(request)).toMatchObject({
    ok: true, candidate: { domain: "books.test", urlPathPattern: "/invoices", intentCategory: "invoicing", status: "candidate", stepsJson: [{ exactText: "Export" }] },
  });
  expect(ask.mock.calls[0]?.[0].userPrompt).toMatch(/^Add-On: Books \(books\.test\/invoices\)\nGoal: Export invoices\n\n\[LIVE DOM SNAPSHOT\]:\n\[#1\] Export\.+$/);
});
