/*
 * Paints a small orb on a 2D canvas that turns by itself and stirs with the bot's voice. One
 * effect owns the canvas, the angles and the pending request; each picture reads the voice,
 * softens it through an envelope and hands the moment to paint functions that keep nothing between
 * calls. A picture asks for the next one itself, unless it is to stand still. After that, a status
 * that says the bot speaks, or the start function given to whileShown, sets it going again.
 */
import { useEffect, useRef } from "react";
import { deviceSpecMonitor } from "#models/local/device-spec-monitor.ts";
import { whileShown } from "#platform/windows/while-shown.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { wantsStillPicture } from "../still-picture.ts";
import { createAudioEnvelope } from "./audio-envelope.ts";
import { drawStarGlint } from "./star-glint.ts";

interface MiniOrbIconProps {
  size?: number;
  moodOverride?: "calm" | "active" | "hyper";
  className?: string;
}

/**
 * Radians for each picture, not for each second. A loud voice adds up to 0.0026, which is more
 * than the whole calm step.
 */
const spinSteps = { calm: 0.0016, active: 0.00335, hyper: 0.007 };
/** How much of its time passes with each picture. */
const tickSeconds = 0.016;

/** The orb where no 3D picture can be had, or is worth its while. It needs nothing but a canvas. */
export function MiniOrbIcon({ size = 40, moodOverride = "active", className }: MiniOrbIconProps) {
  const canvas = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    const context = canvas.current?.getContext("2d");
    if (!context) return;
    // Screens with more than two pixels to a point are drawn as if they had two: size 40 at a
    // ratio of 3 gives 80 pixels.
    const side = Math.max(1, Math.round(size * Math.min(2, devicePixelRatio || 1)));
    context.canvas.width = context.canvas.height = side;
    const followVoice = createAudioEnvelope();
    let time = 0;
    let spin = 0;
    let swing = 0.35;
    // 0 means that no picture is pending. Both the loop and its restart depend on that.
    let request = 0;

    function draw(): void {
      if (!context) return;
      time += tickSeconds;
      const { isSpeaking } = botVoiceEngine.getStatus();
      // Without a speaker the envelope gets null and falls off over the next pictures, so the orb
      // calms down instead of jumping.
      const { rms, active } = followVoice(isSpeaking, isSpeaking ? botVoiceEngine.getBotOutputAudioFeatures() : null, time);
      const step = spinSteps[moodOverride] + 0.0026 * rms;
      spin += step;
      swing += 1.15 * step;
      paintOrb(context, side, { time, rms, spin, swing });
      // In lite mode the loop outlasts the voice until the envelope has faded, or the orb would
      // freeze half lit.
      const isStill = wantsStillPicture() || (deviceSpecMonitor.isLiteMode() && !isSpeaking && !active);
      request = isStill ? 0 : requestAnimationFrame(draw);
    }

    // Keeps to one loop: while a request is pending, another call changes nothing.
    const drawSoon = () => void (request ||= requestAnimationFrame(draw));
    const endShowing = whileShown(() => {
      drawSoon();
      return () => {
        cancelAnimationFrame(request);
        request = 0;
      };
    });
    const endListening = botVoiceEngine.subscribe(({ isSpeaking }) => isSpeaking && !document.hidden && drawSoon());
    return () => {
      endListening();
      endShowing();
    };
  }, [size, moodOverride]);

  return <canvas ref={canvas} aria-hidden className={className} style={{ width: size, height: size, pointerEvents: "none" }} />;
}

interface OrbMoment {
  time: number;
  rms: number;
  spin: number;
  swing: number;
}

function paintOrb(context: CanvasRenderingContext2D, side: number, moment: OrbMoment): void {
  const core = 0.27 * side;
  context.clearRect(0, 0, side, side);
  context.save();
  context.translate(side / 2, side / 2);
  fillCircle(context, 0, 0, 0.49 * side, "#000000");
  paintSparkles(context, side, moment);

  const dark = context.createRadialGradient(-0.32 * core, -0.35 * core, 0.06 * core, 0, 0, core);
  dark.addColorStop(0, "#222222");
  dark.addColorStop(0.55, "#080808");
  dark.addColorStop(1, "#000000");
  fillCircle(context, 0, 0, core, dark);
  context.strokeStyle = `rgba(239, 68, 68, ${0.45 + 0.45 * moment.rms})`;
  context.lineWidth = Math.max(1, 0.025 * side);
  // Strokes the circle that fillCircle has just left as the current path, so nothing may begin a
  // new path in between.
  context.stroke();

  drawStarGlint(context, {
    x: 0, y: 0, across: core * (0.55 + 0.8 * moment.rms), upright: core * (0.35 + 0.5 * moment.rms), diagonal: 0.25 * core,
    coreRadius: Math.max(1.1, 0.14 * core), alpha: 0.95,
  });
  paintRings(context, side, core, moment);
  context.restore();
}

function paintSparkles(context: CanvasRenderingContext2D, side: number, { time, spin }: OrbMoment): void {
  for (let index = 0; index < 14; index += 1) {
    const angle = 2.399 * index + 0.2 * spin;
    const far = side * (0.34 + 0.036 * (index % 4));
    // Falls as low as -0.1, which is why the opacity below is held at 0.
    const twinkle = 0.45 + 0.55 * Math.sin(time * (1.4 + 0.5 * (index % 3)) + index);
    const color = index % 3 === 0 ? "254, 243, 199" : "255, 255, 255";
    fillCircle(context, far * Math.cos(angle), far * Math.sin(angle), Math.max(0.55, 0.012 * side), `rgba(${color}, ${Math.max(0, 0.55 * twinkle)})`);
  }
}

/** One that the voice bends, and one that swings. */
function paintRings(context: CanvasRenderingContext2D, side: number, core: number, { time, rms, spin, swing }: OrbMoment): void {
  // This turn stays in force for the second ring, which ends up between 0.24 and 0.64 radians. The
  // restore in paintOrb undoes both.
  context.rotate(-0.1);
  context.beginPath();
  for (let point = 0; point <= 48; point += 1) {
    // Points 0 and 48 lie a full turn apart, and the ripple has eight whole waves, so the ends
    // meet at any spin.
    const angle = (2 * Math.PI * point) / 48 + spin;
    context.lineTo(1.25 * core * Math.cos(angle), 0.42 * core * Math.sin(angle) + 0.28 * core * rms * Math.sin(8 * angle + 10 * time));
  }
  context.closePath();
  context.strokeStyle = "rgba(253, 230, 138, 0.92)";
  context.lineWidth = Math.max(1.1, 0.032 * side);
  context.stroke();

  context.rotate(0.54 + 0.2 * Math.sin(swing));
  context.beginPath();
  context.ellipse(0, 0, 1.42 * core, 0.52 * core, 0, 0, 2 * Math.PI);
  context.strokeStyle = "rgba(253, 230, 138, 0.78)";
  context.lineWidth = Math.max(1.4, 0.045 * side);
  context.stroke();
}

function fillCircle(context: CanvasRenderingContext2D, x: number, y: number, radius: number, fill: string | CanvasGradient): void {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fillStyle = fill;
  context.fill();
}
