// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { beforeEach, expect, test, vi } from "vitest";

const face = (name: string) => ({ neutral: `data:image/png;base64,${name}`, blink: "data:image/png;base64,blink", _rigVersion: "v7_ai_calibrated" });
const ann = face("ann");
const bob = face("bob");

/**
 * Resetting the modules gives each call a fresh copy with its own state, while the database and
 * `localStorage` stay shared, as between two windows.
 */
async function openWindow() {
  vi.resetModules();
  const faces = await import("./face-bundles.ts");
  await faces.loadCustomFaces();
  return faces;
}

beforeEach(() => localStorage.clear());

test("windows keep faces without undoing each other's work, and a portrait keeps its face", async () => {
  const one = await openWindow();
  const other = await openWindow();
  await one.saveCustomFaceBundle("a", ann.neutral, ann);
  await other.saveCustomFaceBundle("b", bob.neutral, bob);
  // With null no hash is made, so only the entry under "a" goes; the one under Ann's portrait
  // stays.
  await one.saveCustomFaceBundle("a", "", null);
  const entryOf = ({ neutral }: typeof ann) => ({ id: neutral, url: neutral, category: "anime_3d" as const, createdAt: 1 });
  await one.changeCustomFaceLibrary((entries) => [entryOf(ann), ...entries]);
  // This window loaded before Ann's entry was stored, so the change must run on the stored list to
  // keep it. The second entry isn't a `data:image/` address and is dropped on reading.
  await other.changeCustomFaceLibrary((entries) => [entryOf(bob), { ...entryOf(bob), url: "https://site.test/track.png" }, ...entries]);

  expect(await one.getCustomFaceLibraryEntries()).toEqual([entryOf(bob), entryOf(ann)]);

  const next = await openWindow();
  expect(next.getCustomFaceBundle("a")).toBeNull();
  expect(next.getCustomFaceBundle("a", ann.neutral)).toEqual(ann);
  expect(next.getCustomFaceBundle("b")).toEqual(bob);
  // The bot's own face is Bob's, whose hash differs from that of the portrait asked for.
  expect(next.getCustomFaceBundle("b", "data:image/png;base64,new")).toBeNull();
  expect(next.customFaces.getState().library).toEqual([entryOf(bob), entryOf(ann)]);
});

test("a face that only the page's store has is found, without what doesn't belong into one", async () => {
  const { getCustomFaceBundle } = await openWindow();
  localStorage.setItem("daravor_custom_frames_c", JSON.stringify({ ...ann, happy: "https://site.test/track.png", pout: 7 }));
  // The added "x" changes the hash, so the stored face doesn't fit.
  expect(getCustomFaceBundle("c", ann.neutral + "x")).toBeNull();
  expect(getCustomFaceBundle("c")).toEqual(ann);
  // Broken JSON counts as no face instead of throwing.
  localStorage.setItem("daravor_custom_frames_d", "{");
  expect(getCustomFaceBundle("d")).toBeNull();
});
