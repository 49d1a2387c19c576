export const planModeIsOn = "🚫 Plan mode is on:";

/** Where his words hold one task to planning, the button goes with that task. */
export function inPlanMode(whatWasLeftOut: string): string {
  return `${planModeIsOn} ${whatWasLeftOut}, because it can change something. Read and plan. The owner ends plan mode with "/act", or with "Proceed & Execute" where that stands above his message field, or does this step himself in the page.`;
}
