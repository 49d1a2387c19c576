import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

/** Runs in the document around a frame: brings a point of the frame into view, and says where it lies here. */
export function pointInFrame(place: number, x: number, y: number): { x: number; y: number } | { problem: string; isCovered?: boolean } {
  const { daravorFrames: frames = [], daravorKit: kit, daravorFields: fields } = globalThis as PageWorld;
  const frame = frames[place] as HTMLIFrameElement | undefined;
  if (!frame?.isConnected || !kit) return { problem: "This part of the page is gone." };
  const find = () => {
    const { left, top, width } = frame.getBoundingClientRect();
    const scale = width / (frame.offsetWidth || width);
    return { x: left + (frame.clientLeft + x) * scale, y: top + (frame.clientTop + y) * scale };
  };
  const isInView = (point: { x: number; y: number }) => point.x >= 0 && point.y >= 0 && point.x < innerWidth && point.y < innerHeight;
  if (!isInView(find())) {
    frame.scrollIntoView({ block: "start", inline: "start", behavior: "instant" });
    const { y: below } = find();
    if (below >= innerHeight) scrollBy({ top: below - innerHeight / 2, behavior: "instant" });
  }
  const point = find();
  const hit = (frame.getRootNode() as Document | ShadowRoot).elementFromPoint(point.x, point.y);
  if (hit && kit.contains(frame, hit)) return point;
  const words = kit.tidy((hit as HTMLElement | null)?.innerText).slice(0, 60);
  return { problem: `It is covered by ${words ? `"${words}"` : "another element"}. Deal with that first.${fields?.howToUncover() ?? ""}`, isCovered: true };
}
