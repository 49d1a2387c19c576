// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { ideaBucketStore } from "#workbench/ideas/idea-bucket-store.ts";
import { promoteIdea } from "./idea-actions.ts";

it("an idea is built by the owner's words alone, whatever the section is called that it belongs to", async () => {
  const pinnedSectionTitle = "Cart and delete all clients";
  const card = await ideaBucketStore.saveCard({ cwd: "/tea", scope: "project", card: { title: "Gift wrap", note: "In gold", pinnedSectionTitle } });
  const sendPrompt = vi.fn();
  await promoteIdea("/tea", card, sendPrompt);
  const [prompt, { ownersWords }] = sendPrompt.mock.calls[0] as [string, { ownersWords: string }];
  expect(prompt).toContain(pinnedSectionTitle);
  expect(ownersWords).toBe('Build my idea "Gift wrap" into the app. In gold');
});
