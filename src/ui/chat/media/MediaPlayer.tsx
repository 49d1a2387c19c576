import { memo, Suspense, useContext, useEffect, useRef, useState } from "react";
import { lazyPart } from "../../kit/lazy-part.ts";
import { Skeleton } from "../../kit/signs/Skeleton.tsx";
import { InTextContext } from "./MediaCard.tsx";
import type { MediaType } from "./media-type.ts";

export interface MediaPlayerProps {
  mediaType: MediaType;
  /** As the reply names it. */
  src: string;
  title?: string;
  /** Its link stands right before it, and names it. */
  isLinked?: boolean;
}

const Player = lazyPart(() => import("./players/Player.tsx").then((module) => module.Player));

/** Plays or shows one piece of media in a reply. Its place is kept from the first moment, so that the chat stands still. */
export const MediaPlayer = memo(function MediaPlayer(props: MediaPlayerProps) {
  const isInText = useContext(InTextContext);
  const size = sizeOf(props.mediaType) ?? (isInText ? "ml-1 inline-block! h-5 w-24 align-bottom" : "h-11 w-60");
  const place = useRef<HTMLSpanElement>(null);
  const [isNear, setIsNear] = useState(false);

  useEffect(() => {
    // A thousand players at once would bring the page to a halt.
    const watch = new IntersectionObserver(([entry]) => entry?.isIntersecting && setIsNear(true), { scrollMargin: "1000px" });
    if (place.current) watch.observe(place.current);
    return () => watch.disconnect();
  }, []);

  if (!isNear) return <span ref={place} className={`block ${size}`} />;
  const room = <Skeleton className={size} />;
  return (
    <Suspense fallback={room}>
      {/* Another source is another player: nothing of the first, such as its failure, holds for it. */}
      <Player key={props.src} {...props} room={room} />
    </Suspense>
  );
});

/** What the players will take; undefined for those that are mere cards. */
function sizeOf(type: MediaType): string | undefined {
  switch (type) {
    case "audio":
      return "my-1 h-15 w-[480px] max-w-full pointer-coarse:h-18";
    case "video":
      return "my-1 aspect-video w-full max-w-[560px]";
    case "image":
      return "my-1 mr-2 inline-block! h-72 w-96 max-w-full align-top max-tablet:h-56";
    default:
      return undefined;
  }
}
