import { answersElsewhere } from "#models/home-base/answers-elsewhere.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";

/** What connects the studio with the owner's other devices. It loads once the studio stands. Gives back what ends it. */
export function startDevices(): () => void {
  const parts = Promise.all([import("./support/support-tickets.ts"), import("./visitors/answer-visitors.ts"), import("./smart/start-home.ts")]);
  const others = parts.then(([{ sendWaitingTickets }, { answerVisitors }, { startHome }]) => [sendWaitingTickets, answerVisitors, startHome]);
  return startLater(isPairedPhone() ? [others] : [fleet(), others]);
}

/** A phone has its computer do what the owner writes, in whichever of its windows. */
export function startOnPhone(): void | (() => void) {
  if (!isPairedPhone()) return;
  answersElsewhere.update(true);
  return startLater([fleet()]);
}

type Start = () => () => void;

async function fleet(): Promise<Start[]> {
  return [(await import("./fleet/start-fleet.ts")).startFleet];
}

function startLater(parts: Promise<Start[]>[]): () => void {
  let isOver = false;
  let ends: (() => void)[] = [];
  void Promise.all(parts).then((starts) => {
    if (!isOver) ends = starts.flat().map((start) => start());
  });
  return () => {
    isOver = true;
    ends.forEach((stop) => stop());
  };
}
