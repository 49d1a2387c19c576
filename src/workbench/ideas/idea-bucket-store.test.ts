// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import type { IdeaCard, IdeaOperations } from "#common/operations/idea-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { IdeaBucketStore } from "./idea-bucket-store.ts";

const [tea, coffee] = ["/home/ana/tea", "/home/ana/coffee"];
/** By folder, as the host keeps them. */
let kept: Record<string, IdeaCard[]>;
let isHostThere: boolean;

const host: IdeaOperations = {
  ideaBucketList: async ({ cwd, scope }) => answer(scope === "global" ? "" : cwd),
  ideaBucketSave: async ({ cwd, scope, card }) => {
    const owner = scope === "global" ? "" : cwd;
    if (isHostThere) kept[owner] = [card, ...(kept[owner] ?? []).filter(({ id }) => id !== card.id)];
    return { ...answer(owner), card };
  },
  ideaBucketDelete: async ({ cwd, id }) => {
    kept[cwd] = (kept[cwd] ?? []).filter((card) => card.id !== id);
    return answer(cwd);
  },
};
const answer = (owner: string) => (isHostThere ? { ok: true as const, cards: kept[owner] ?? [] } : { ok: false as const, error: "gone" }) as { ok: true; cards: IdeaCard[] };

beforeEach(() => {
  localStorage.clear();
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
  await store.refresh(tea);
  expect(titles(store)).toEqual(["Untitled Idea", "Gift wrap"]);
  expect(store.getActiveCards()[1]?.imageDataUrl).toBe("data:image/png;base64,AA");
  expect(store.getPinnedIdeasForSection(" cart ")).toHaveLength(1);

  await store.refresh(coffee);
  expect(titles(store)).toEqual([]);

  isHostThere = true;
  await store.refresh(tea);
  expect(titles(store)).toEqual(["Untitled Idea", "Gift wrap"]);
  expect(kept[tea]).toHaveLength(2);
  await store.deleteCard({ id: late.id, cwd: tea });
  expect(titles(store)).toEqual(["Gift wrap"]);
});

it("shows no project another's ideas, also when the owner turns to it while one is saved", async () => {
  const store = new IdeaBucketStore();
  const saving = store.saveCard({ cwd: tea, card: { title: "Gift wrap" } });
  await store.refresh(coffee);
  await saving;
  await store.saveCard({ cwd: tea, card: { title: "Blue box" } });
  expect(titles(store)).toEqual([]);
  await store.refresh(tea);
  expect(titles(store)).toEqual(["Blue box", "Gift wrap"]);
});

it("shows a change before the host has it, for the next one goes on from there", async () => {
  const store = new IdeaBucketStore();
  const card = await store.saveCard({ cwd: tea, card: { title: "Gift wrap" } });
  const saving = store.saveCard({ cwd: tea, card: { ...card, starred: true } });
  expect(store.getActiveCards()).toMatchObject([{ id: card.id, starred: true }]);
  await saving;
  expect(store.getActiveCards()).toMatchObject([{ id: card.id, starred: true }]);
});

it("shows what another window has changed", async () => {
  const store = new IdeaBucketStore();
  const card = await store.saveCard({ cwd: tea, card: { title: "Gift wrap", imageDataUrl: "data:image/png;base64,AA" } });
  await store.refresh(tea);
  const changed = { ...card, note: "With a bow" };
  kept[tea] = [changed];
  const key = "daravor_ideas_project_v1";
  localStorage.setItem(key, JSON.stringify({ [tea]: [{ ...changed, imageDataUrl: undefined }] }));
  dispatchEvent(new StorageEvent("storage", { key }));
  expect(store.getActiveCards()).toMatchObject([{ note: "With a bow", imageDataUrl: "data:image/png;base64,AA" }]);
});
