import type { FaceFrame } from "#common/bots/face-bundle.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { faceVoice, followFaceVoice } from "./face-voice.ts";
import { frameOfMouth, mouthOpenScale } from "./mouth.ts";
import { wantsStillPicture } from "./still-picture.ts";

const blinkMs = 140;
const betweenBlinksMs = { least: 2400, most: 6400 };
/** A mouth that changes faster than this only flickers. */
const leastMouthMs = 70;

/** What a sound of the voice does to the face. */
const moodsOfSounds: Record<string, FaceFrame> = {
  giggle: "happy", laugh: "happy", chuckle: "happy", smirk: "happy", aww: "happy",
  sigh: "pout", groan: "pout", sob: "pout",
  gasp: "talk_small", yawn: "talking", yelp: "talking",
};

const expression = observable<FaceFrame>("neutral");
let faceCount = 0;
let stop = () => {};

/** What the bot that the owner talks to looks like now. All its faces in the window share it, and it works only while there is one. */
export const activeExpression: Observable<FaceFrame> = {
  getState: expression.getState,
  subscribe(listener) {
    const end = expression.subscribe(listener);
    if (faceCount++ === 0) stop = live();
    return () => {
      end();
      if (--faceCount === 0) stop();
    };
  },
};

/** What every other bot looks like. */
export const restingExpression: Observable<FaceFrame> = observable<FaceFrame>("neutral");

function live(): () => void {
  let isBlinking = false;
  let mood: FaceFrame | null = null;
  let mouth: FaceFrame = "neutral";
  let mouthSince = 0;
  let moodEnd: ReturnType<typeof setTimeout> | undefined;
  let nextBlink: ReturnType<typeof setTimeout> | undefined;

  const show = () => expression.update(mood ?? (mouth === "neutral" && isBlinking ? "blink" : mouth));

  function moveMouth(): void {
    const now = performance.now();
    // There goes on what a window with nothing but the face is told.
    const next = document.hidden ? "neutral" : mouthNow(now / 1000);
    if (next === mouth || (faceVoice.isSpeaking && now - mouthSince < leastMouthMs)) return;
    mouth = next;
    mouthSince = now;
    show();
  }

  function blink(): void {
    isBlinking = !isBlinking && !document.hidden && !wantsStillPicture();
    show();
    const { least, most } = betweenBlinksMs;
    nextBlink = setTimeout(blink, isBlinking ? blinkMs : least + Math.random() * (most - least));
  }

  const ends = [
    followFaceVoice(moveMouth),
    onWindowEvent("daravor-vocal-gesture", ({ gesture, durationMs }) => {
      mood = moodsOfSounds[gesture] ?? null;
      show();
      clearTimeout(moodEnd);
      moodEnd = setTimeout(() => {
        mood = null;
        show();
      }, durationMs);
    }),
  ];
  nextBlink = setTimeout(blink, betweenBlinksMs.least);
  return () => {
    for (const end of ends) end();
    clearTimeout(moodEnd);
    clearTimeout(nextBlink);
    expression.update("neutral");
  };
}

function mouthNow(timeSeconds: number): FaceFrame {
  const { isSpeaking, mouthOpenY, mouthFormX, pitchAccent } = faceVoice;
  // A mouth that is open tells the same without moving.
  if (wantsStillPicture()) return isSpeaking ? "talk_small" : "neutral";
  return frameOfMouth(mouthOpenScale(mouthOpenY, mouthFormX, pitchAccent, timeSeconds, 0));
}
