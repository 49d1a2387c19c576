/*
 * Plays a video with the browser's own controls. useSource sets the address once the element is on
 * the page, so that an early error still reaches onFail. Each start goes through playAlone, which
 * pauses what played before and stops a speaking bot.
 */
import { useRef } from "react";
import { classes } from "../../../kit/classes.ts";
import { playAlone } from "./play-alone.ts";
import { useSource } from "./use-source.ts";

interface VideoPlayerProps {
  address: string;
  title: string;
  onFail: () => void;
  className?: string;
}

export function VideoPlayer({ address, title, onFail, className }: VideoPlayerProps) {
  const video = useRef<HTMLVideoElement>(null);
  useSource(video, address);
  return (
    // eslint-disable-next-line jsx-a11y/media-has-caption -- what plays here has none
    <video
      ref={video}
      title={title}
      aria-label={title || "Video"}
      controls
      playsInline
      preload="metadata"
      onPlay={({ currentTarget }) => playAlone(currentTarget)}
      onError={onFail}
      className={classes("block aspect-video w-full rounded-control border border-line bg-window", className)}
    />
  );
}
