/*
 * Lays the earlier picture over the present one and cuts it off where the slider stands. The lower
 * picture gives the frame its height, and the upper one is fitted to it from the top.
 */
import { useState } from "react";
import { Slider } from "../../../kit/fields/Slider.tsx";

/** Two pictures of the page over each other; the owner draws the curtain. */
export function BeforeAfter({ before, after }: { before: string; after: string }) {
  // Percent of the width, from the left, that shows the earlier picture: at 30 the clip takes 70%
  // off its right side.
  const [share, setShare] = useState(50);
  return (
    <figure className="flex flex-col gap-2">
      <div className="relative overflow-hidden rounded-control border border-line">
        <img src={after} alt="The page now" className="block w-full" />
        <img src={before} alt="The page before" style={{ clipPath: `inset(0 ${100 - share}% 0 0)` }} className="absolute inset-0 size-full object-cover object-top" />
        <span aria-hidden style={{ left: `${share}%` }} className="absolute inset-y-0 w-px bg-accent" />
      </div>
      <Slider label="Before and after" min={0} max={100} step={1} value={share} onChange={setShare} />
    </figure>
  );
}
