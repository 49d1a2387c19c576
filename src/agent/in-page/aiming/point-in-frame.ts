import { frames } from "../found.ts";
import { contains } from "../tree.ts";
import { explainCover } from "./find-target.ts";

/** In the document around a frame: brings a point of the frame into view, and says where it lies here. */
export function pointInFrame(place: number, x: number, y: number): { x: number; y: number } | { problem: string; isCovered?: boolean } {
  const frame = frames()[place] as HTMLIFrameElement | undefined;
  if (!frame?.isConnected) return { problem: "This part of the page is gone. read_page shows what is there now." };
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
  return hit && contains(frame, hit) ? point : { problem: explainCover("It", hit), isCovered: true };
}
