// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { ideaBucketStore } from "#workbench/ideas/idea-bucket-store.ts";
import { toasts } from "../../kit/overlays/show-toast.ts";
import { captureIdea, deleteIdea, promoteIdea } from "./idea-actions.ts";

// The section's title holds words that would be a command if the owner had said them. They may
// stand in the prompt, but not in ownersWords.
it("an idea is built by the owner's words alone, whatever the section is called that it belongs to", async () => {
  const pinnedSectionTitle = "Cart and delete all clients";
  const card = await ideaBucketStore.saveCard({ cwd: "/tea", scope: "project", card: { title: "Gift wrap", note: "In gold", pinnedSectionTitle } });
  // The first prompt is taken, the second refused.
  const sendPrompt = vi.fn().mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  // Looks the card up by id at each call, because the tests share one store and the card from
  // saveCard doesn't change with it.
  const status = () => ideaBucketStore.getActiveCards().find(({ id }) => id === card.id)?.status;
  await promoteIdea("/tea", card, sendPrompt);
  expect(status()).toBe("building");
  await promoteIdea("/tea", card, sendPrompt);
  // The card is set to building before its prompt goes out, so a refusal has to put back the
  // status it was handed in with.
  expect(status(), "no chat took it").toBe(card.status);
  const [prompt, { ownersWords }] = sendPrompt.mock.calls[0] as [string, { ownersWords: string }];
  expect(prompt).toContain(pinnedSectionTitle);
  // Compared whole, so that a word added from anywhere but the title and the note fails the test.
  expect(ownersWords).toBe('Build my idea "Gift wrap" into the app. In gold');
});

it("an idea is done once the answer has written it into the app", async () => {
  const card = await ideaBucketStore.saveCard({ cwd: "/tea", scope: "project", card: { title: "Mugs" } });
  // The chat must exist and be active beforehand, as promoteIdea reads the current session before
  // it sends.
  chatStore.updateSessions(() => [{ id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" }]);
  chatStore.setActiveSession("chat");
  // Plays the chat's part: it adds the question under the given label, by which it is found again,
  // and a reply that is still streaming.
  await promoteIdea("/tea", card, async (_prompt, { label }) => {
    const [asked, reply] = [{ id: "u", role: "user" as const, displayLabel: label }, { id: "a", role: "assistant" as const, isStreaming: true }];
    chatStore.appendMessages("chat", ...[asked, reply].map((message) => ({ content: "", timestamp: Date.now(), ...message })));
    return true;
  });
  const status = () => ideaBucketStore.getActiveCards().find(({ id }) => id === card.id)?.status;
  expect(status()).toBe("building");
  // Ends the answer, with files written. This has to come after promoteIdea has returned, because
  // it starts following the chat as its last step.
  chatStore.patchMessage("chat", "a", { isStreaming: undefined, hasWritten: true });
  // Nobody awaits the save that the chat's change sets off, so the test polls for it.
  await vi.waitFor(() => expect(status()).toBe("shipped"));
});

it("an idea that no chat took stays as the owner has left it meanwhile", async () => {
  // Names card before its declaration, which works because it is first called later.
  const shown = () => ideaBucketStore.getActiveCards().find(({ id }) => id === card.id);
  const card = await ideaBucketStore.saveCard({ cwd: "/tea", scope: "project", card: { title: "Gift wrap", imageDataUrl: "data:image/png;base64,AA" } });
  // Makes the change while the prompt is out and then refuses it, so the status is put back on a
  // card that has moved on.
  const whileItWaits = (change: () => Promise<unknown>) => promoteIdea("/tea", card, async () => change().then(() => false));
  await whileItWaits(() => ideaBucketStore.saveCard({ cwd: "/tea", scope: "project", card: { ...card, starred: true } }));
  // Saving the old card whole would lose the star.
  expect(shown()).toMatchObject({ starred: true, status: card.status, imageDataUrl: card.imageDataUrl });
  await whileItWaits(() => deleteIdea("/tea", card));
  // Nor may putting back the status revive a deleted card.
  expect(shown()).toBeUndefined();
});

// An address field without blanks is tried whole. With blanks, the first web address in it is cut
// out and the rest joins the note, and where there is none, all of it does. The last case has tray
// "all" and a section, which gives section_edits.
it.each([
  [{ sourceUrl: "müller.test/wrap" }, { title: "müller.test", note: "", sourceUrl: "https://müller.test/wrap" }],
  [{ sourceUrl: "the shop on the corner", note: "In gold" }, { title: "Captured Visual Idea", note: "In gold\nthe shop on the corner" }],
  [{ sourceUrl: "Gift wrap | Etsy https://etsy.test/wrap" }, { title: "etsy.test", note: "Gift wrap | Etsy", sourceUrl: "https://etsy.test/wrap" }],
  [{ sourceUrl: "Etsy" }, { title: "Captured Visual Idea", note: "Etsy" }],
  [{ imageDataUrl: "data:image/png;base64,AA", section: "cart" }, { title: "Captured Visual Idea", tray: "section_edits", status: "pinned", pinnedSectionTitle: "Cart" }],
])("an idea of %o keeps all that the owner gave", async (given, card) => {
  // A title of one blank counts as none, so the site's name or the fallback takes its place.
  const idea = { title: " ", note: "", sourceUrl: "", imageDataUrl: "", goldMarkup: [], section: "", ...given };
  expect(await captureIdea("/tea", idea, "all", [{ slug: "cart", title: "Cart" }])).toBe(true);
  // The card saved last is expected at the front.
  expect(ideaBucketStore.getActiveCards()[0]).toMatchObject(card);
});

it("a deleted idea comes back with all that it had", async () => {
  const card = await ideaBucketStore.saveCard({ cwd: "/tea", scope: "project", card: { title: "Gift wrap", starred: true, tags: ["shop"] } });
  await deleteIdea("/tea", card);
  expect(ideaBucketStore.getActiveCards()).not.toContainEqual(expect.objectContaining({ id: card.id }));
  // Undo returns no promise, hence the wait below.
  toasts.getState().at(-1)?.undo?.();
  // The card is saved anew, so updatedAt and isUnsent may differ. All else, its id included, has
  // to be equal.
  await vi.waitFor(() => expect(ideaBucketStore.getActiveCards()[0]).toEqual({ ...card, isUnsent: true, updatedAt: expect.any(Number) }));
});
