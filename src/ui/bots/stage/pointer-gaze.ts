import { whileShown } from "#platform/windows/while-shown.ts";
import { wantsStillPicture } from "./still-picture.ts";

const restMs = 2000;
/** There, a pointer is a finger that covers what it points at. */
const handheld = /android|iphone|ipad|ipod|mobile|wv|sm-x|sm-t|galaxy|pixel/i;

export interface Gaze {
  lookX: number;
  lookY: number;
}

/** Tells where the face looks: after the pointer, and ahead again once that rests. Gives back what ends it. */
export function followPointer(face: HTMLElement, look: (gaze: Gaze) => void): () => void {
  if (handheld.test(navigator.userAgent)) return () => {};
  let rest: ReturnType<typeof setTimeout> | undefined;
  const lookAhead = () => look({ lookX: 0, lookY: 0 });
  const turn = ({ clientX, clientY }: PointerEvent) => {
    if (wantsStillPicture()) return;
    const { left, top, width, height } = face.getBoundingClientRect();
    const reach = Math.max(210, width * 1.4);
    look({ lookX: within((clientX - left - width / 2) / reach), lookY: within((clientY - top - height / 2) / reach) });
    clearTimeout(rest);
    rest = setTimeout(lookAhead, restMs);
  };
  return whileShown(() => {
    addEventListener("pointermove", turn, { passive: true });
    return () => {
      removeEventListener("pointermove", turn);
      clearTimeout(rest);
      lookAhead();
    };
  });
}

const within = (share: number) => Math.min(1, Math.max(-1, share));
