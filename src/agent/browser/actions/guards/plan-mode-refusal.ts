export const planModeIsOn = "🚫 Plan mode is on:";

export function inPlanMode(whatWasLeftOut: string): string {
  return `${planModeIsOn} ${whatWasLeftOut}, because it can change something. Read and plan. The owner ends plan mode with "Proceed & Execute" above his message field or with "/act", or does this step himself in the page.`;
}
