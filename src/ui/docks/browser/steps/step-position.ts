/** Which of the pictures is looked at; null is the page as it is now. */
export type StepPosition = number | null;

export function previousStep(position: StepPosition, count: number): StepPosition {
  return Math.max(0, (position ?? count) - 1);
}

export function nextStep(position: StepPosition, count: number): StepPosition {
  return position === null || position + 1 >= count ? null : position + 1;
}

/** Where the slider's end means the page as it is now. */
export function stepAt(value: number, count: number): StepPosition {
  return value >= count - 1 ? null : value;
}
