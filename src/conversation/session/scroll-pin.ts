export interface ScrollState {
  currentlyPinned: boolean;
  scrollTop: number;
  prevScrollTop: number;
  scrollHeight: number;
  clientHeight: number;
  inProgrammaticScroll: boolean;
  repinThresholdPx?: number;
  unpinThresholdPx?: number;
}
export interface ScrollPinDecision {
  nextPinned: boolean;
  distanceFromBottom: number;
  userScrolledUpward: boolean;
}

/** Whether the message list stays at its end after a scroll. */
export function decideScrollPin({
  currentlyPinned, scrollTop, prevScrollTop, scrollHeight, clientHeight, inProgrammaticScroll, repinThresholdPx = 45,
  unpinThresholdPx = 60,
}: ScrollState): ScrollPinDecision {
  const distanceFromBottom = Math.max(scrollHeight - scrollTop - clientHeight, 0);
  const userScrolledUpward = !inProgrammaticScroll && scrollTop < prevScrollTop - 2;
  const isLetGo = userScrolledUpward && distanceFromBottom > unpinThresholdPx;
  const nextPinned = distanceFromBottom <= repinThresholdPx || (currentlyPinned && !isLetGo);
  return { nextPinned, distanceFromBottom, userScrolledUpward };
}
