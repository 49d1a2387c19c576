import { answersElsewhere } from "#models/home-base/answers-elsewhere.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";

/** What connects the studio with the owner's other devices. It loads once the studio stands. Gives back what ends it. */
export function startDevices(): () => void {
  answersElsewhere.update(isPairedPhone());
  let isOver = false;
  let end = () => {};
  const parts = Promise.all([import("./fleet/start-fleet.ts"), import("./support/support-tickets.ts"), import("./visitors/answer-visitors.ts"), import("./smart/start-home.ts")]);
  void parts.then(([{ startFleet }, { sendWaitingTickets }, { answerVisitors }, { startHome }]) => {
    if (isOver) return;
    const ends = [startFleet(), sendWaitingTickets(), answerVisitors(), startHome()];
    end = () => ends.forEach((stop) => stop());
  });
  return () => {
    isOver = true;
    end();
  };
}
