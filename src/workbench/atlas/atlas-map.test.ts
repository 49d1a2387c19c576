// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import type { AtlasIndex, AtlasIndexSection } from "#common/operations/atlas-operations.ts";
import type { SectionWorktree } from "#common/operations/section-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { getCardContext, patchActiveVisualCard, setActiveVisualCard } from "../card-context/card-context-store.ts";
import { followAtlas, refreshAtlas } from "./app-atlas.ts";
import { readAtlasDrop } from "./atlas-drop.ts";
import { collectSubtreeIds, summarizeSubtree } from "./atlas-subtree.ts";
import { atlasCardType, type AtlasNode } from "./atlas-types.ts";
import { atlasTree } from "./atlas-views.ts";
import { chooseAtlasNode, startCardOfMap } from "./card-of-node.ts";
import { spherePointForIndex } from "./sphere-point.ts";

/**
 * A finished section with the ID as slug, title and route, so a test names only what matters to
 * it.
 */
const page = (id: string, files: string[]): AtlasIndexSection => ({
  id, slug: id, route: `/${id}`, title: id, status: "built", progressPct: 100, hasPlanDrift: false, files, ghostPlannedFiles: [],
  sharedSpineFiles: ["src/Button.tsx"], domainZone: "", planSources: [], subsections: [],
});
/**
 * Shares "src/Cart.tsx" with its parent, which shows whether files are counted twice.
 */
const pay = { id: "pay", slug: "pay", title: "Pay", route: "/cart/pay", files: ["src/Cart.tsx", "src/Pay.tsx"], ghostPlannedFiles: [] };
const cart = { ...page("cart", ["src/Cart.tsx"]), subsections: [pay] };
const index: AtlasIndex = { routesFrom: "router", sections: [page("home", ["src/Home.tsx"]), cart], engines: [], builtAt: 1 };
const places = atlasTree({ index, assignments: [] }, "human_tree");

it("finds the branch of a place and the way to it", () => {
  // Gives two lists: the place with all below it, then the places above it.
  const ids = (id: string | null) => Object.values(collectSubtreeIds(places, id)).map((set) => [...set]);
  expect(ids("cart")).toEqual([["cart", "pay"], []]);
  expect(ids("pay")).toEqual([["pay"], ["cart"]]);
  // An unknown ID and no choice at all both give empty sets rather than an error.
  expect([ids("gone"), ids(null)]).toEqual([[[], []], [[], []]]);
  // Three entries over the two sections become two files, and the count of descendants leaves out
  // the place itself.
  expect(summarizeSubtree(places[1] as AtlasNode)).toEqual({ files: ["src/Cart.tsx", "src/Pay.tsx"], descendantCount: 1 });
});

// A drop may come from anywhere: unknown fields such as `files` are left out, and a title or route
// that is missing or of the wrong type becomes "". Only a missing section ID spoils the card.
it.each([
  ["a card", { [atlasCardType]: '{"sectionId":"cart","route":"/cart","files":["/etc/passwd"],"projectPath":"/work/tea"}' }, { sectionId: "cart", sectionTitle: "", route: "/cart", projectPath: "/work/tea" }],
  ["a card as plain text", { "text/plain": '{"sectionId":"cart","sectionTitle":"Cart","route":7}' }, { sectionId: "cart", sectionTitle: "Cart", route: "" }],
  ["a text", { "text/plain": "cart" }, null],
  ["a card without a name", { [atlasCardType]: '{"sectionTitle":"Cart"}' }, null],
  ["nothing", {}, null],
])("reads %s that was dropped", (_, data: Partial<Record<string, string>>, card) => {
  // Like a browser, it gives "" for a type that wasn't dropped.
  expect(readAtlasDrop({ dataTransfer: { getData: (type) => data[type] ?? "" } })).toEqual(card);
});

it("spreads the places over a ball", () => {
  // A single place has a fixed point, as there is nothing to spread.
  expect(spherePointForIndex(0, 1)).toEqual({ x: 0.34, y: 0.24, z: 0.9091 });
  const { x, y, z } = spherePointForIndex(0, 2);
  expect(Math.atan2(x, z)).toBeCloseTo(-0.35, 3);
  // The length of 1.00 shows that the point lies on the surface of the ball.
  expect([y, Math.hypot(x, y, z)].map((value) => value.toFixed(2))).toEqual(["0.34", "1.00"]);
});

/**
 * Belongs to "cart", while the card chosen first below is its subsection "pay".
 */
const worktree: SectionWorktree = {
  id: "w", botId: "b", botName: "B", sectionId: "cart", sectionRoute: "/cart", branchName: "cart-b", path: "/data/w", status: "active", createdAt: 1,
};
/**
 * The bridge reads these two at each call, so a test changes what the host answers by assigning
 * them before a refresh.
 */
let worktrees: SectionWorktree[] = [];
let files = ["src/Cart.tsx"];

beforeEach(() => {
  const offered: Partial<ShellBridge> = {
    atlasBuildIndex: async () => ({ ok: true, index: { ...index, sections: [{ ...cart, files }] } }),
    listSectionWorktrees: async () => ({ ok: true, worktrees }),
  };
  setShellBridge(offered as ShellBridge);
  const stops = [startCardOfMap(), followAtlas("/shop")];
  // Vitest runs a function returned from `beforeEach` after the test, which ends both watches.
  return () => stops.forEach((stop) => stop());
});

it("keeps the card at work as the map has it, with what the owner has set in it", async () => {
  await refreshAtlas();
  // The first child of "cart", so this is "pay".
  chooseAtlasNode(places[1]?.children[0] as AtlasNode);
  // Stands for what is set during work and is not part of the map; a refresh must leave it alone.
  patchActiveVisualCard({ scopeLockEnabled: true, hasRuntimeFault: true, lastFaultSummary: "It throws", status: "fault" });
  expect(getCardContext().activeCard).toMatchObject({ cardId: "pay", files: pay.files, activeWorktreePath: null });

  worktrees = [worktree];
  await refreshAtlas();
  const card = { scopeLockEnabled: true, lastFaultSummary: "It throws", status: "fault" };
  // The worktree of the parent "cart" serves its subsection "pay" too, and the fault and the lock
  // have survived the refresh.
  expect(getCardContext().activeCard).toMatchObject({ ...card, activeWorktreePath: "/data/w", activeWorktreeBranch: "cart-b" });

  // A merged worktree no longer counts as a place to work in, so its path and branch must leave
  // the card.
  worktrees = [{ ...worktree, status: "merged" }];
  files = [...files, "src/New.tsx"];
  await refreshAtlas();
  expect(getCardContext().activeCard).toMatchObject({ ...card, activeWorktreePath: null, activeWorktreeBranch: null });
  chooseAtlasNode(places[1] as AtlasNode);
  // The lock goes along to the next card, but the fault belonged to "pay" and stays behind.
  expect(getCardContext().activeCard).toMatchObject({ cardId: "cart", scopeLockEnabled: true, hasRuntimeFault: false, lastFaultSummary: null });
  await refreshAtlas();
  // The node came from `places`, which knows only one file; the refresh brings the second from the
  // host's current map.
  expect(getCardContext().activeCard?.files).toEqual(["src/Cart.tsx", "src/New.tsx"]);

  // Another app has a cart too.
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Bank", projectName: "Bank", projectPath: "/bank" });
  // Has the same ID as a section of "/shop", which the map still follows. With "/bank" as the
  // project, a refresh must neither replace the card's files nor give it the worktree that is
  // active again.
  setActiveVisualCard({ cardId: "cart", files: ["src/Basket.tsx"] });
  worktrees = [worktree];
  await refreshAtlas();
  expect(getCardContext().activeCard).toMatchObject({ files: ["src/Basket.tsx"], activeWorktreePath: null });
});
