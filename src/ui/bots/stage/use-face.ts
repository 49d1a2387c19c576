/*
 * Gives a component the pictures of a bot's face. A bot with a portrait gets them from
 * followOwnFace, which reports through setFace, and one without gets a built-in face, read again
 * on each change event.
 */
import { useCallback, useEffect, useState, useSyncExternalStore } from "react";
import { builtInFace, builtInFaceIdOf, portraitOf, type FacedBot } from "#bots/faces/face-choice.ts";
import type { FaceBundle } from "#common/bots/face-bundle.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { followOwnFace } from "./own-face.ts";

const onCharacterChange = (redraw: () => void) => onWindowEvent("daravor-studio-char-change", redraw);

/** The pictures of a bot's face, and how the owner's hand changes them. */
export function useFace(bot: FacedBot, needsPoints: boolean): [face: FaceBundle, setFace: (face: FaceBundle) => void] {
  const { id: botId, customFrames } = bot;
  const portrait = portraitOf(bot);
  // With a portrait the answer is a constant, so the event causes no new render.
  const builtInId = useSyncExternalStore(onCharacterChange, () => (portrait ? "" : builtInFaceIdOf(bot)));
  const [own, setOwn] = useState<{ portrait: string; face: FaceBundle } | null>(null);
  const setFace = useCallback((face: FaceBundle) => setOwn({ portrait, face }), [portrait]);

  useEffect(() => {
    if (portrait) return followOwnFace({ botId, portrait, customFrames, needsPoints }, setFace);
  }, [botId, portrait, customFrames, needsPoints, setFace]);

  if (!portrait) return [builtInFace(builtInId), setFace];
  // A face set for an earlier portrait no longer matches and is passed over, so a changed bot
  // doesn't show its old face until the new one is there.
  return [own?.portrait === portrait ? own.face : customFrames ?? { neutral: portrait }, setFace];
}
