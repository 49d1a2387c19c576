/*
 * Projects the nodes onto a ball and lays their cards around it, each wired to a pin on the
 * surface. The measured size and the number of nodes give the layout, and the layout and the
 * current turn give the spots, so a new size or turn redraws everything. Dragging the background
 * changes the turn through `take` and `follow`; where cards hide one another, choosing or tabbing
 * to one turns the ball as well. Nothing is drawn until the area has been measured.
 */
import { useEffect, useRef, useState, type PointerEvent } from "react";
import { atlasStatusStyle } from "#workbench/atlas/atlas-status-style.ts";
import type { AtlasNode } from "#workbench/atlas/atlas-types.ts";
import { spherePointForIndex } from "#workbench/atlas/sphere-point.ts";
import { classes } from "../../../kit/classes.ts";
import { StatusDot } from "../../../kit/signs/StatusDot.tsx";
import { dragHandle } from "./drag-card.ts";
import { angleOf, ballNet, ballSpot, cardSpot, layOutMap, type MapSize } from "./map-projection.ts";
import { useTurn } from "./use-turn.ts";

interface SectionMapProps {
  label: string;
  nodes: readonly AtlasNode[];
  chosenId: string | null;
  onChoose: (node: AtlasNode) => void;
  /** How far the ball comes closer, as `AtlasLayerZoom` tells it. */
  depth?: number;
}

/** The places of the app around a ball that the owner turns with the pointer. Where some hide others, the keyboard turns it to the card it reaches. */
export function SectionMap({ label, nodes, chosenId, onChoose, depth = 0 }: SectionMapProps) {
  const area = useRef<HTMLDivElement>(null);
  // Zero until the observer first reports, and a width of zero keeps the drawing back.
  const [size, setSize] = useState<MapSize>({ width: 0, height: 0 });
  // One turn with two ways to change it: `set` follows the pointer, `goTo` heads for a card.
  const { turn, set, goTo } = useTurn(0);
  // Where the drag began and how the ball stood then; null while nobody drags. A ref, because
  // taking hold changes nothing on screen.
  const grip = useRef<{ x: number; turn: number } | null>(null);

  useEffect(() => {
    // The observer also reports once when it starts, which gives the first size without measuring
    // separately.
    const observer = new ResizeObserver(([entry]) => entry && setSize(entry.contentRect));
    if (area.current) observer.observe(area.current);
    return () => observer.disconnect();
  }, []);

  function take(event: PointerEvent<HTMLElement>) {
    // Leaves other mouse buttons alone, and presses on a card too, so that the card can still be
    // clicked or dragged.
    if (event.button !== 0 || (event.target as Element).closest("button")) return;
    // Moves keep arriving after the pointer leaves the area. Losing the capture, on release or
    // cancel, clears the grip and so ends the drag.
    event.currentTarget.setPointerCapture(event.pointerId);
    grip.current = { x: event.clientX, turn };
  }

  function follow({ clientX }: PointerEvent<HTMLElement>) {
    // Counts from the start of the drag, not from the last move, so no error adds up. The full
    // width makes half a turn: 150 px in an area 600 px wide adds a quarter of pi, 45 degrees.
    if (grip.current) set(grip.current.turn + ((clientX - grip.current.x) / size.width) * Math.PI);
  }

  const layout = layOutMap(nodes.length, size);
  const { ballRadius: radius, card: cardSize } = layout;
  // True when the layout is no ring. Cards then fade and shrink more with distance, lose their
  // second line and turn the ball when chosen.
  const hidesSome = !layout.isRing;
  // A node's point follows from its index and the number of nodes, so a changed order or count
  // moves cards about.
  const places = nodes.map((node, index) => {
    const point = spherePointForIndex(index, nodes.length);
    const { label: status, tone } = atlasStatusStyle(node.status, "orb", node.hasRuntimeFault);
    return { node, status, tone, angle: angleOf(point), card: cardSpot(point, turn, layout), pin: ballSpot(point, turn, radius) };
  });
  // Called twice, around the ball's circle: the wires behind are painted first and covered by it,
  // those in front come after and get a dot at the pin. The pin decides the side, with 0.5
  // counting as front, but the card's nearness sets the opacity: 0.45 at a nearness of 0.5, and 1
  // for the chosen node.
  const wires = (isInFront: boolean) => places.filter(({ pin }) => pin.nearness >= 0.5 === isInFront).map(({ node, tone, card, pin }) => (
    <g key={node.id} data-tone={tone} opacity={node.id === chosenId ? 1 : 0.25 + 0.4 * card.nearness}>
      <line x1={pin.x} y1={pin.y} x2={card.x} y2={card.y} strokeDasharray={node.status === "planning" ? "3 4" : undefined} className="stroke-tone" />
      {isInFront && <circle cx={pin.x} cy={pin.y} r={3} className="fill-tone" />}
    </g>
  ));

  return (
    <div
      ref={area}
      onPointerDown={take}
      onPointerMove={follow}
      onLostPointerCapture={() => void (grip.current = null)}
      className="relative min-h-72 flex-1 cursor-grab touch-pan-y overflow-hidden select-none active:cursor-grabbing"
    >
      {size.width > 0 && (
        <>
          <svg aria-hidden viewBox={`${-size.width / 2} ${-size.height / 2} ${size.width} ${size.height}`} className="pointer-events-none absolute inset-0 size-full">
            <radialGradient id="section-ball" cx="38%" cy="30%" r="75%">
              <stop offset="0" className="[stop-color:var(--color-press)]" />
              <stop offset="1" className="[stop-color:var(--color-pane)]" />
            </radialGradient>
            {wires(false)}
            <circle r={radius} fill="url(#section-ball)" className="stroke-line-strong" />
            <path d={ballNet(turn, radius)} className="fill-none stroke-line-strong/60" />
            {wires(true)}
          </svg>
          <ul aria-label={label}>
            {places.map(({ node, status, tone, angle, card: { x, y, nearness } }) => {
              const isChosen = node.id === chosenId;
              // Nearer cards are larger, with a wider spread where some are hidden. There a
              // nearness of 0.5 gives 0.85, and a depth of 1 makes it 0.91.
              const scale = (hidesSome ? 0.7 + 0.3 * nearness : 0.9 + 0.1 * nearness) + 0.06 * depth;
              return (
                <li
                  key={node.id}
                  {...dragHandle(node, "orb")}
                  data-tone={tone}
                  style={{
                    width: cardSize.width,
                    transform: `translate(-50%, -50%) translate(${x.toFixed(1)}px, ${y.toFixed(1)}px) scale(${scale.toFixed(3)})`,
                    opacity: hidesSome ? (0.45 + 0.55 * nearness).toFixed(3) : 1,
                    zIndex: Math.round(nearness * 100),
                  }}
                  className="absolute top-1/2 left-1/2 hover:z-101! hover:opacity-100! focus-within:z-101! focus-within:opacity-100!"
                >
                  <button
                    type="button"
                    aria-current={isChosen || undefined}
                    onClick={() => {
                      // Turning by the opposite of the card's own angle cancels it and brings the
                      // card round to the front. In a ring this is not needed.
                      if (hidesSome) goTo(-angle);
                      onChoose(node);
                    }}
                    onFocus={(event) => hidesSome && event.currentTarget.matches(":focus-visible") && goTo(-angle)}
                    className={classes(
                      "flex w-full flex-col rounded-control border bg-raised px-2.5 py-1 text-left shadow-menu transition-colors hover:bg-hover",
                      isChosen ? "border-accent" : "border-tone/40 hover:border-tone",
                    )}
                  >
                    <span className="flex items-center gap-1.5">
                      <StatusDot label={status} />
                      <span className="truncate font-medium">{node.title}</span>
                    </span>
                    {!hidesSome && (
                      <span className="flex gap-2 text-label text-soft">
                        <span className="min-w-0 flex-1 truncate font-mono">{node.route || `${node.files.length} files`}</span>
                        {node.assignedBotName && <span className="max-w-1/2 truncate">{node.assignedBotName}</span>}
                      </span>
                    )}
                  </button>
                </li>
              );
            })}
          </ul>
        </>
      )}
    </div>
  );
}
