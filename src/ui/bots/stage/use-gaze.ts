import { useEffect, useRef, type RefObject } from "react";
import { isCompanionFace } from "#platform/windows/companion-window.ts";
import { activeGaze } from "./face-voice.ts";
import { followPointer, type Gaze } from "./pointer-gaze.ts";

/** In degrees. */
const mostTurned = { x: 6, y: 4, lean: 1 };

/** Turns the picture that gets the reference a little towards what the bot looks at. */
export function useGaze({ isTurning, isActiveBot }: { isTurning: boolean; isActiveBot: boolean }): RefObject<HTMLSpanElement | null> {
  const picture = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const element = picture.current;
    if (!element || !isTurning) return;
    const turn = ({ lookX, lookY }: Gaze) => {
      const { x, y, lean } = mostTurned;
      // A little larger than its frame, so that no edge shows.
      element.style.transform = `perspective(800px) rotateY(${lookX * x}deg) rotateX(${-lookY * y}deg) rotate(${lookX * lean}deg) scale(1.07)`;
    };
    turn(activeGaze.getState());
    const ends = [
      followPointer(element.parentElement ?? element, (gaze) => {
        turn(gaze);
        if (isActiveBot) activeGaze.update({ ...gaze, headRoll: gaze.lookX * mostTurned.lean });
      }),
      isActiveBot && isCompanionFace() && activeGaze.subscribe(turn),
    ];
    return () => {
      for (const end of ends) if (end) end();
      element.style.transform = "";
    };
  }, [isTurning, isActiveBot]);
  return picture;
}
