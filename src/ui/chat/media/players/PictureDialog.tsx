/*
 * Shows one picture in an overlay, fitted into the window or at a zoom in parts of its own size.
 * Buttons, keys and clicks on the picture all end in setZoom. Those that enlarge or step first
 * note in center which point of the picture is to stay in view; after the new size is in the DOM,
 * a layout effect scrolls that point to the middle. The picture's own width is known only once it
 * has loaded, and both the drawn width and the current step are worked out from it.
 */
import { Maximize, ZoomIn, ZoomOut } from "lucide-react";
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type MouseEvent } from "react";
import { classes } from "../../../kit/classes.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { ScrollArea } from "../../../kit/layout/ScrollArea.tsx";
import { Overlay } from "../../../kit/overlays/Overlay.tsx";

interface PictureDialogProps {
  address: string;
  title: string;
  isOpen: boolean;
  onClose: () => void;
}

export function PictureDialog({ address, title, isOpen, onClose }: PictureDialogProps) {
  return (
    <Overlay
      isOpen={isOpen}
      onClose={onClose}
      title={title || "Picture"}
      layer="z-dialog"
      className="inset-3 animate-dialog rounded-dialog border tablet:inset-6"
    >
      <ZoomablePicture address={address} title={title} />
    </Overlay>
  );
}

/**
 * Must stay in ascending order: step takes the first entry above the current zoom or the last one
 * below it.
 */
const steps = [0.1, 0.25, 0.5, 0.75, 1, 1.5, 2, 3, 4, 6, 8];
const middle = { x: 0.5, y: 0.5 };

function ZoomablePicture({ address, title }: { address: string; title: string }) {
  /** In parts of the picture's own size; null fits it into the window. */
  const [zoom, setZoom] = useState<number | null>(null);
  const [ownWidth, setOwnWidth] = useState(0);
  const area = useRef<HTMLDivElement>(null);
  const picture = useRef<HTMLImageElement>(null);
  /** What of the picture stays in the middle, in parts of its width and height. */
  const center = useRef(middle);
  const isFitted = zoom === null;

  // Goes to the next entry of steps from the size now drawn, not from zoom, because a fitted
  // picture has no number there. A picture 2000 wide that is fitted at 900 stands at 0.45: larger
  // gives 0.5, smaller gives 0.25. Past either end nothing is found and the zoom stays.
  function step(direction: 1 | -1) {
    const current = (picture.current?.clientWidth ?? 0) / ownWidth;
    // The one percent makes up for clientWidth being a whole number. A picture 333 wide at 0.5 is
    // drawn 166.5 wide and may read as 166, which is 0.498: without the margin, "larger" would
    // find 0.5 again and do nothing.
    const next = direction === 1 ? steps.find((at) => at > current * 1.01) : steps.findLast((at) => at < current * 0.99);
    if (!next || !area.current) return;
    const { scrollLeft, scrollTop, scrollWidth, scrollHeight, clientWidth, clientHeight } = area.current;
    // Has to be read before setZoom, while the old sizes still hold. With scrollLeft 200, a window
    // of 800 and a scroll width of 2000, x is 600 / 2000 = 0.3.
    center.current = isFitted
      ? middle
      : { x: (scrollLeft + clientWidth / 2) / scrollWidth, y: (scrollTop + clientHeight / 2) / scrollHeight };
    setZoom(next);
  }

  // Keeps the clicked point as a share of the drawn picture: a click at 300 on one that starts at
  // 100 and is 800 wide gives 0.25. The fitted button fills the whole area, so a click beside the
  // picture can give less than 0 or more than 1; scrollTo then stops at the edge.
  function toggle({ clientX, clientY }: MouseEvent) {
    const { left = 0, top = 0, width = 1, height = 1 } = picture.current?.getBoundingClientRect() ?? {};
    center.current = { x: (clientX - left) / width, y: (clientY - top) / height };
    setZoom(isFitted ? 1 : null);
  }

  // A layout effect, because it needs the new scroll size and must move before the browser paints,
  // or the picture would be seen to jump. An x of 0.3 in a scroll width of 4000 and a window of
  // 800 scrolls to 1200 - 400 = 800.
  useLayoutEffect(() => {
    if (!area.current) return;
    const { scrollWidth, scrollHeight, clientWidth, clientHeight } = area.current;
    area.current.scrollTo(center.current.x * scrollWidth - clientWidth / 2, center.current.y * scrollHeight - clientHeight / 2);
  }, [zoom]);

  // An effect event sees the zoom and width of the latest render, though the listener below is
  // added only once.
  const onKeyDown = useEffectEvent(({ key }: KeyboardEvent) => {
    if (key === "+" || key === "=") step(1);
    else if (key === "-") step(-1);
    else if (key === "0") setZoom(null);
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKeyDown(event);
    document.addEventListener("keydown", listen);
    return () => document.removeEventListener("keydown", listen);
  }, []);

  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      {/* Before the picture, so that the focus first goes here. */}
      <div className="absolute bottom-3 left-1/2 z-1 flex -translate-x-1/2 gap-1 rounded-control border border-line-strong bg-hover p-1">
        <IconButton icon={ZoomIn} label="Larger" keys="+" onClick={() => step(1)} />
        <IconButton icon={ZoomOut} label="Smaller" keys="-" onClick={() => step(-1)} />
        <IconButton icon={Maximize} label="Fit into the window" keys="0" onClick={() => setZoom(null)} />
      </div>
      <ScrollArea ref={area} className="flex rounded-b-dialog bg-window">
        <button
          type="button"
          tabIndex={-1}
          aria-label={isFitted ? "Show in its own size" : "Fit into the window"}
          onClick={toggle}
          className={classes(
            "m-auto",
            isFitted ? "flex size-full cursor-zoom-in items-center justify-center" : "shrink-0 cursor-zoom-out",
          )}
        >
          <img
            ref={picture}
            src={address}
            alt={title}
            referrerPolicy="no-referrer"
            onLoad={({ currentTarget }) => setOwnWidth(currentTarget.naturalWidth)}
            style={isFitted ? undefined : { width: zoom * ownWidth }}
            className={isFitted ? "max-h-full max-w-full object-contain" : "block max-w-none"}
          />
        </button>
      </ScrollArea>
    </div>
  );
}
