import { setTimeout as sleep } from "node:timers/promises";
import type { DevToolsSession } from "../browser/page-session.ts";
import { agentWorldName } from "./page-document.ts";

interface Point {
  x: number;
  y: number;
}

/** A page that shows a dialog doesn't answer. */
const patienceMs = 300;
const objectGroup = "hit";

/** True for something that can be pressed by what it is; else all around the point that could listen for itself. What is as large as the page hears every press. */
const findHit = ({ x, y }: Point) => `(() => {
  const usable = "a[href], area, button, input, select, textarea, label, summary, option, iframe, frame, embed, object, canvas, video, audio, [onclick], [contenteditable]:not([contenteditable=false]), [tabindex]:not([tabindex='-1']), [role=button], [role=link], [role=option], [role=tab], [role=switch], [role=checkbox], [role=radio], [role^=menuitem], [role=treeitem], [draggable=true]";
  let hit = document.elementFromPoint(${x}, ${y});
  for (let inner = hit; inner; inner = inner.shadowRoot?.elementFromPoint(${x}, ${y})) {
    if (inner !== hit && inner.getRootNode() !== hit.shadowRoot) break;
    hit = inner;
  }
  if (!hit || document.designMode === "on" || !/^(?:auto|default|text)$/.test(getComputedStyle(hit).cursor)) return Boolean(hit);
  const around = [];
  for (let node = hit; node; node = node.parentElement ?? node.getRootNode().host) around.push(node);
  const isLarge = ({ width, height }) => width * height > (innerWidth * innerHeight) / 2;
  return around.some((element) => element.matches(usable)) || around.filter((element) => !isLarge(element.getBoundingClientRect()));
})()`;

export const pressEvents = /^(?:click|dblclick|auxclick|contextmenu|(?:mouse|pointer)(?:down|up)|touch(?:start|end)|dragstart)$/;

/** Whether a press at a point of a page hits anything that can be pressed. Nobody brings anything about by an empty place, or by a text that he reads. */
export async function hitsControl(session: DevToolsSession, point: Point): Promise<boolean> {
  const timer = new AbortController();
  const tooLate = sleep(patienceMs, true, { signal: timer.signal, ref: false }).catch(() => true);
  const hits = await Promise.race([findControl(session, point).catch(() => true), tooLate]);
  timer.abort();
  return hits;
}

async function findControl(session: DevToolsSession, point: Point): Promise<boolean> {
  const { frameTree } = await session.send("Page.getFrameTree");
  const { executionContextId: contextId } = await session.send("Page.createIsolatedWorld", { frameId: frameTree.frame.id, worldName: agentWorldName });
  const { result } = await session.send("Runtime.evaluate", { contextId, objectGroup, expression: findHit(point) });
  if (!result.objectId) return result.value !== false;
  const { result: around } = await session.send("Runtime.getProperties", { objectId: result.objectId, ownProperties: true });
  const elements = around.flatMap(({ value }) => (value?.subtype === "node" && value.objectId ? [value.objectId] : []));
  // Only so, it tells of those that the page's own scripts have set.
  const listeners = await Promise.all(elements.map((objectId) => session.send("DOMDebugger.getEventListeners", { objectId, depth: 1, pierce: true })));
  session.send("Runtime.releaseObjectGroup", { objectGroup }).catch(() => {});
  return listeners.some((found) => found.listeners.some(({ type }) => pressEvents.test(type)));
}
