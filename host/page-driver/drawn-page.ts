import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { DrawnLayer } from "#common/operations/page-driver-operations.ts";
import type { DevToolsSession } from "../browser/page-session.ts";

type Layer = Protocol.LayerTree.Layer;
type KeptLayer = Omit<DrawnLayer, "picture"> & { snapshotId: string | undefined };

const longestTellingMs = 1000;
/** While it is kept, the page tells of each change of its layers. */
const longestKeptMs = 20_000;
const smallest = { width: 40, height: 12 };
const mostLayers = 60;
/** Of one layer's picture: the browser can't draw a part alone. */
const mostPoints = 40_000_000;

/**
 * All that a page has drawn, also far out of its window. A screenshot of that would change the page's size, which the page and whoever looks at it
 * notice; what the browser has noted down to draw from can be had without.
 */
export class DrawnPage {
  readonly #session: DevToolsSession;
  #kept: readonly KeptLayer[] = [];
  #hear: (layers: Layer[]) => void = () => {};
  #end: NodeJS.Timeout | undefined;

  constructor(session: DevToolsSession) {
    this.#session = session;
    session.on("LayerTree.layerTreeDidChange", ({ layers }) => layers && this.#hear(layers));
  }

  /** As it is now: costs nearly nothing. The page tells its layers only as it draws anew, as for a picture that is taken right after this call. */
  async keep(): Promise<void> {
    this.#forget();
    this.#end = setTimeout(() => this.#forget(), longestKeptMs).unref();
    const telling = new Promise<Layer[]>((resolve) => (this.#hear = resolve));
    this.#session.send("LayerTree.enable").catch(() => {});
    const layers = await Promise.race([telling, sleep(longestTellingMs, [], { ref: false })]);
    this.#hear = () => {};
    this.#kept = await Promise.all(layers.filter(isWorthSeeing).slice(0, mostLayers).map((layer) => this.#keepLayer(layer, layers)));
  }

  /** In the order in which they lie over each other; `scale` is that of their pictures. Can be had once. */
  async read(scale: number): Promise<DrawnLayer[]> {
    const layers = this.#kept.filter(({ width, height }) => width * height * scale ** 2 < mostPoints);
    this.#kept = [];
    const read = async ({ snapshotId, ...layer }: KeptLayer) => ({ ...layer, picture: snapshotId ? (await this.#session.send("LayerTree.replaySnapshot", { snapshotId, scale })).dataURL : "" });
    try {
      return await Promise.all(layers.map(read));
    } finally {
      this.#forget();
    }
  }

  async #keepLayer(layer: Layer, all: readonly Layer[]): Promise<KeptLayer> {
    const { layerId, width, height } = layer;
    // Films, canvases and frames of other sites have nothing here to draw from.
    const snapshot = await this.#session.send("LayerTree.makeSnapshot", { layerId }).catch(() => null);
    return { snapshotId: snapshot?.snapshotId, width, height, matrix: matrixOf(layer), clip: clipOf(layer, all) };
  }

  #forget(): void {
    if (!this.#end) return;
    clearTimeout(this.#end);
    this.#end = undefined;
    this.#kept = [];
    this.#session.send("LayerTree.disable").catch(() => {});
  }
}

function isWorthSeeing({ drawsContent, invisible, width, height }: Layer): boolean {
  return drawsContent && !invisible && width >= smallest.width && height >= smallest.height;
}

function matrixOf({ transform, offsetX, offsetY }: Layer): DrawnLayer["matrix"] {
  const [a = 1, b = 0, , , c = 0, d = 1, , , , , , , e = offsetX, f = offsetY] = transform ?? [];
  return [a, b, c, d, e, f];
}

/**
 * What scrolls in a small part of the page shows only there. The browser doesn't say for sure what belongs to which part, but each comes as its window,
 * which draws nothing, and then its contents. A part that fills most of the window is the page itself, and nothing of it is cut off.
 */
function clipOf(layer: Layer, all: readonly Layer[]): DrawnLayer["clip"] {
  const areaOf = ({ width, height }: Layer) => width * height;
  const isWindow = ({ drawsContent }: Layer) => !drawsContent;
  const largest = Math.max(...all.filter(isWindow).map(areaOf));
  const own = all.slice(0, all.indexOf(layer)).findLast((window, index) => {
    if (!isWindow(window) || areaOf(window) > largest / 2) return false;
    const contents = all.slice(index + 1).find((other) => other.width === window.width && isWithin(window, other));
    return contents !== undefined && isWithin(layer, contents);
  });
  return own ? boxOf(own) : null;
}

function boxOf(layer: Layer): NonNullable<DrawnLayer["clip"]> {
  const [, , , , left, top] = matrixOf(layer);
  return { left, top, width: layer.width, height: layer.height };
}

function isWithin(inner: Layer, outer: Layer): boolean {
  const [one, other] = [boxOf(inner), boxOf(outer)];
  return one.left >= other.left && one.top >= other.top && one.left + one.width <= other.left + other.width && one.top + one.height <= other.top + other.height;
}
