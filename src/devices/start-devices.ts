import { answersElsewhere } from "#models/home-base/answers-elsewhere.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { runInOwnersMainWindow } from "#platform/windows/owners-main-window.ts";

/**
 * The owner's computers, televisions and watch, as each window with a chat knows them. It loads once the studio stands. Gives back what ends it. A phone
 * has its computer do what the owner writes, in whichever of its windows.
 */
export function startDevices(): () => void {
  if (isPairedPhone()) answersElsewhere.update(true);
  return startLater([
    import("./fleet/start-fleet.ts").then(({ startFleet }) => startFleet),
    import("./smart/start-home.ts").then(({ startHome }) => startHome),
  ]);
}

/** Answers for the owner: to his other devices, to visitors of his website, and to callers. Gives back what ends it. */
export function serveDevices(): () => void {
  return startLater([
    // What waits for the connection does so in its own browser.
    import("./support/support-tickets.ts").then(({ sendWaitingTickets }) => sendWaitingTickets),
    import("./visitors/answer-visitors.ts").then(({ answerVisitors }) => () => runInOwnersMainWindow(answerVisitors)),
    import("./receptionist/follow-calls.ts").then(({ followCalls }) => () => runInOwnersMainWindow(followCalls)),
    import("./fleet/start-fleet.ts").then(({ serveFleet }) => serveFleet),
  ]);
}

function startLater(parts: Promise<() => () => void>[]): () => void {
  const ends: (() => void)[] = [];
  let isOver = false;
  for (const part of parts) void part.then((start) => !isOver && ends.push(start()));
  return () => {
    isOver = true;
    for (const end of ends) end();
  };
}
