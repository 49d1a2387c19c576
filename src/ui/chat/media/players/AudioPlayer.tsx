/*
 * Draws a play button, a title and a position slider around an audio element that has no controls
 * of its own. The element is the authority: clicks only ask it to play or pause, and its events
 * then set the state that the button and slider show. Pauses that start elsewhere therefore show
 * up too.
 */
import { Pause, Play } from "lucide-react";
import { useRef, useState } from "react";
import { classes } from "../../../kit/classes.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Slider } from "../../../kit/fields/Slider.tsx";
import { playAlone } from "./play-alone.ts";
import { useSource } from "./use-source.ts";

interface AudioPlayerProps {
  address: string;
  title: string;
  onFail: () => void;
  className: string;
}

export function AudioPlayer({ address, title, onFail, className }: AudioPlayerProps) {
  const audio = useRef<HTMLAudioElement>(null);
  // The element below is given no src in the markup; its address goes through this hook.
  useSource(audio, address);
  const [isPlaying, setIsPlaying] = useState(false);
  const [position, setPosition] = useState(0);
  // Zero means unknown, which covers an endless stream too. The slider then runs to 1 and the text
  // leaves out the total.
  const [duration, setDuration] = useState(0);

  function toggle() {
    // A refused play needs no undoing, since isPlaying changes only with the element's events.
    // Failed loads are reported through onError.
    if (isPlaying) audio.current?.pause();
    else void audio.current?.play().catch(() => {});
  }

  function seek(seconds: number) {
    if (!audio.current) return;
    audio.current.currentTime = seconds;
    // Moves the slider at once instead of at the next time update.
    setPosition(seconds);
  }

  const describe = (seconds: number) => (duration > 0 ? `${formatTime(seconds)} / ${formatTime(duration)}` : formatTime(seconds));

  return (
    <span
      className={classes(
        "flex h-15 max-w-full items-center gap-3 rounded-control border border-line bg-raised pr-3 pl-2.5 text-control",
        "pointer-coarse:h-18",
        className,
      )}
    >
      <IconButton
        icon={isPlaying ? Pause : Play}
        label={`${isPlaying ? "Pause" : "Play"} ${title || "audio"}`}
        kind="secondary"
        onClick={toggle}
        className="rounded-full!"
      />
      <span className="min-w-0 flex-1">
        <span title={title} className="block truncate leading-4">
          {title || "Audio"}
        </span>
        <span className="-mb-1 block">
          <Slider label="Position" value={position} onChange={seek} min={0} max={duration || 1} format={describe} />
        </span>
      </span>
      {/* eslint-disable-next-line jsx-a11y/media-has-caption -- what plays here has none */}
      <audio
        ref={audio}
        preload="metadata"
        onPlay={({ currentTarget }) => {
          playAlone(currentTarget);
          setIsPlaying(true);
        }}
        onPause={() => setIsPlaying(false)}
        onTimeUpdate={({ currentTarget }) => setPosition(currentTarget.currentTime)}
        onDurationChange={({ currentTarget }) => setDuration(Number.isFinite(currentTarget.duration) ? currentTarget.duration : 0)}
        onError={onFail}
      />
    </span>
  );
}

function formatTime(seconds: number): string {
  // 65.4 gives "1:05". 3723 is 62 minutes and 3 seconds, so it gives "1:02:03".
  const whole = Math.floor(seconds);
  const minutes = Math.floor(whole / 60);
  const rest = String(whole % 60).padStart(2, "0");
  return minutes < 60 ? `${minutes}:${rest}` : `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, "0")}:${rest}`;
}
