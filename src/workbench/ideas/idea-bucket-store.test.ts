// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import type { IdeaCard, IdeaOperations } from "#common/operations/idea-operations.ts";
import { noteChanges } from "#common/stored/merge-copies.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { IdeaBucketStore } from "./idea-bucket-store.ts";

const [tea, coffee] = ["/home/ana/tea", "/home/ana/coffee"];
/** By folder, as the host keeps them. */
let kept: Record<string, IdeaCard[]>;
/**
 * Read at each call, so a test can take the host away and bring it back midway.
 */
let isHostThere: boolean;

const host: IdeaOperations = {
  ideaBucketList: async ({ cwd, scope }) => answer(scope === "global" ? "" : cwd),
  ideaBucketSave: async ({ cwd, scope, card }) => {
    const owner = scope === "global" ? "" : cwd;
    // The newest copy replaces the older one and goes to the front, so an id stands only once.
    if (isHostThere) kept[owner] = [card, ...(kept[owner] ?? []).filter(({ id }) => id !== card.id)];
    return isHostThere ? { ok: true, card } : { ok: false, error: "gone" };
  },
  ideaBucketDelete: async ({ cwd, id }) => {
    kept[cwd] = (kept[cwd] ?? []).filter((card) => card.id !== id);
    return { ok: true };
  },
};
const answer = (owner: string) => (isHostThere ? { ok: true as const, cards: kept[owner] ?? [] } : { ok: false as const, error: "gone" }) as { ok: true; cards: IdeaCard[] };

beforeEach(() => {
  localStorage.clear();
  // A browser sends no storage event to the window that did the clearing, so this one is sent by
  // hand; a null key means that everything was cleared.
  dispatchEvent(new StorageEvent("storage", { key: null }));
  kept = {};
  isHostThere = true;
  setShellBridge(host as Partial<ShellBridge> as ShellBridge);
});

const titles = (store: IdeaBucketStore) => store.getActiveCards().map(({ title }) => title);

it("hands over what was saved while the host was gone, and keeps each project's ideas apart", async () => {
  const store = new IdeaBucketStore();
  await store.saveCard({ cwd: tea, card: { title: "Gift wrap", imageDataUrl: "data:image/png;base64,AA" } });
  isHostThere = false;
  const late = await store.saveCard({ cwd: tea, card: { title: " " , pinnedSectionSlug: "Cart" } });
  expect(late).toMatchObject({ title: "Untitled Idea", status: "pinned", tray: "inbox", swatches: ["#050506", "#FDE68A"] });
  // The host refuses both the late card and the list here, so what shows comes from the store's
  // own copies.
  await store.refresh(tea);
  expect(titles(store)).toEqual(["Untitled Idea", "Gift wrap"]);
  expect(store.getActiveCards()[1]?.imageDataUrl).toBe("data:image/png;base64,AA");
  expect(store.getPinnedIdeasForSection(" cart ")).toHaveLength(1);

  await store.refresh(coffee);
  expect(titles(store)).toEqual([]);

  isHostThere = true;
  // The late card has to reach the host before the list is asked for, which is why both are then
  // kept there.
  await store.refresh(tea);
  expect(titles(store)).toEqual(["Untitled Idea", "Gift wrap"]);
  expect(kept[tea]).toHaveLength(2);
  await store.deleteCard({ id: late.id, cwd: tea });
  expect(titles(store)).toEqual(["Gift wrap"]);
});

it("shows no project another's ideas, also when the owner turns to it while one is saved", async () => {
  const store = new IdeaBucketStore();
  // Not awaited: the card is already shown for the first folder, and the host's answer comes after
  // the turn to the second.
  const saving = store.saveCard({ cwd: tea, card: { title: "Gift wrap" } });
  await store.refresh(coffee);
  await saving;
  // Only a store's first save turns it to a folder, so this one leaves the second project in view.
  await store.saveCard({ cwd: tea, card: { title: "Blue box" } });
  expect(titles(store)).toEqual([]);
  await store.refresh(tea);
  expect(titles(store)).toEqual(["Blue box", "Gift wrap"]);
});

it("keeps all that the owner does while an answer of the host is on its way", async () => {
  const store = new IdeaBucketStore();
  const [wrap, cups] = [await store.saveCard({ cwd: tea, card: { title: "Gift wrap" } }), await store.saveCard({ cwd: tea, card: { title: "Cups" } })];
  const line = (x: number) => ({ id: `line ${x}`, points: [{ x, y: 0 }] });
  // Asked before the changes below, so this list still has Cups, and Gift wrap without its lines.
  // The host replaces its arrays rather than altering them, which keeps the list old.
  const listed = host.ideaBucketList({ cwd: tea, scope: "project" });
  setShellBridge({ ...host, ideaBucketList: () => listed } as Partial<ShellBridge> as ShellBridge);
  const changes = [
    store.saveCard({ cwd: tea, card: { ...wrap, goldMarkup: [line(1)] } }),
    store.saveCard({ cwd: tea, card: { ...wrap, goldMarkup: [line(1), line(2)], starred: true } }),
    store.deleteCard({ cwd: tea, id: cups.id }),
    store.refresh(tea),
  ];
  // Looked at before any answer has come: both saves show at once, while the empty object stands
  // for Cups, which stays until the host has answered the deletion.
  expect(store.getActiveCards()).toMatchObject([{ goldMarkup: [line(1), line(2)], starred: true }, {}]);
  await Promise.all(changes);
  // The old list has been merged by now, and neither brought Cups back nor undid the lines and the
  // star.
  expect(store.getActiveCards()).toMatchObject([{ goldMarkup: [line(1), line(2)], starred: true }]);
  // The owner takes that back.
  await store.saveCard({ cwd: tea, card: cups });
  // Saving takes the id off the deleted ones, so the card is shown again, in front as the latest
  // saved.
  expect(titles(store)).toEqual(["Cups", "Gift wrap"]);
});

it("sends a picture once, and shows what another window has changed beside it", async () => {
  const imageDataUrl = "data:image/png;base64,AA";
  const sent: (string | undefined)[] = [];
  setShellBridge({ ...host, ideaBucketSave: async (request) => (sent.push(request.card.imageDataUrl), host.ideaBucketSave(request)) } as Partial<ShellBridge> as ShellBridge);
  const store = new IdeaBucketStore();
  // Needed before the broadcast below, since refreshing is what makes the store listen to other
  // windows; saving doesn't.
  await store.refresh(tea);
  const card = await store.saveCard({ cwd: tea, card: { title: "Gift wrap", imageDataUrl } });
  await store.saveCard({ cwd: tea, card: { ...card, starred: true } });
  // The second save leaves the picture out because the host has already accepted the same one.
  expect(sent).toEqual([imageDataUrl, undefined]);
  const channel = new BroadcastChannel("daravor_ideas");
  // Starts from the card before it got its star, as a window would that hasn't heard of it, so the
  // merge must keep both the note and the star. The missing picture must not erase the one shown.
  const changed = noteChanges(card, { ...card, note: "With a bow", imageDataUrl: undefined });
  channel.postMessage({ from: "other", cwd: tea, scope: "project", id: card.id, card: changed });
  // A channel delivers its messages later, so the result has to be waited for.
  await vi.waitFor(() => expect(store.getActiveCards()).toMatchObject([{ note: "With a bow", starred: true, imageDataUrl }]));
  channel.close();
});
