import { useRef, useState, type PointerEvent } from "react";
import { atlasStatusStyle } from "#workbench/atlas/atlas-status-style.ts";
import type { AtlasNode } from "#workbench/atlas/atlas-types.ts";
import { spherePointForIndex } from "#workbench/atlas/sphere-point.ts";
import { classes } from "../../../kit/classes.ts";
import { StatusDot } from "../../../kit/signs/StatusDot.tsx";
import { dragHandle } from "./drag-card.ts";

interface SectionMapProps {
  label: string;
  nodes: readonly AtlasNode[];
  chosenId: string | null;
  onChoose: (node: AtlasNode) => void;
  /** How far the ball comes closer, as `AtlasLayerZoom` tells it. */
  depth?: number;
}

/** The cards stand in a band around the ball's middle: it takes the whole height. */
const bandHeight = 0.42;

/** The places of the app on a ball that the owner turns with the pointer; the keyboard turns it to the card it reaches. */
export function SectionMap({ label, nodes, chosenId, onChoose, depth = 0 }: SectionMapProps) {
  const [turn, setTurn] = useState(0);
  const [isTurning, setIsTurning] = useState(false);
  const grip = useRef({ x: 0, turn: 0 });

  function take(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0 || (event.target as Element).closest("button")) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    grip.current = { x: event.clientX, turn };
    setIsTurning(true);
  }

  function follow(event: PointerEvent<HTMLElement>) {
    if (isTurning) setTurn(grip.current.turn + ((event.clientX - grip.current.x) / event.currentTarget.clientWidth) * Math.PI);
  }

  /** The shorter way round. */
  const turnTo = (angle: number) => setTurn((current) => current + Math.atan2(Math.sin(-angle - current), Math.cos(-angle - current)));

  return (
    <ul
      aria-label={label}
      onPointerDown={take}
      onPointerMove={follow}
      onLostPointerCapture={() => setIsTurning(false)}
      className="@container-size relative min-h-72 flex-1 cursor-grab touch-pan-y overflow-hidden select-none active:cursor-grabbing"
    >
      <li aria-hidden className="pointer-events-none absolute inset-x-10 top-1/2 h-1/4 -translate-y-1/2 rounded-[50%] border border-line bg-radial from-raised to-transparent" />
      {nodes.map((node, index) => {
        const point = spherePointForIndex(index, nodes.length);
        const angle = Math.atan2(point.x, point.z);
        const radius = Math.hypot(point.x, point.z);
        const across = Math.sin(angle + turn) * radius;
        const nearness = (Math.cos(angle + turn) * radius + 1) / 2;
        const { label: status, tone } = atlasStatusStyle(node.status, "orb", node.hasRuntimeFault);
        const isChosen = node.id === chosenId;
        const scale = 0.6 + 0.4 * nearness + 0.06 * depth;
        return (
          <li
            key={node.id}
            {...dragHandle(node, "orb")}
            data-tone={tone}
            style={{
              transform: `translate(-50%, -50%) translate(calc(${across.toFixed(4)} * (50cqw - 76px)), calc(${(-point.y / bandHeight).toFixed(4)} * (50cqh - 32px))) scale(${scale.toFixed(3)})`,
              opacity: (0.35 + 0.65 * nearness).toFixed(3),
              zIndex: Math.round(nearness * 100),
            }}
            className={classes("absolute top-1/2 left-1/2 w-36 hover:z-101! hover:opacity-100! focus-within:z-101!", !isTurning && "transition-[transform,opacity] duration-280")}
          >
            <button
              type="button"
              aria-current={isChosen || undefined}
              onClick={() => {
                turnTo(angle);
                onChoose(node);
              }}
              onFocus={(event) => event.currentTarget.matches(":focus-visible") && turnTo(angle)}
              className={classes(
                "flex w-full flex-col rounded-control border bg-raised px-2.5 py-1.5 text-left shadow-menu transition-colors hover:bg-hover",
                isChosen ? "border-accent" : "border-tone/40",
              )}
            >
              <span className="flex items-center gap-1.5">
                <StatusDot label={status} />
                <span className="truncate font-medium">{node.title}</span>
              </span>
              <span className="truncate font-mono text-label text-soft">{node.route || `${node.files.length} files`}</span>
            </button>
          </li>
        );
      })}
    </ul>
  );
}
