/** "Day 1: Paris" and "10:30 Lunch" have none. */
const phaseNumber = /^(?:(?:phase|fase|stage|step|schritt|part|milestone|[eé]tap[ae]) )?(\d{1,2})(?: ?[:.)–—-] ?| )(?=[^\s\d])/i;

/** "2" of "Phase 2: Build" and "2. Build"; else "". */
export function phaseNumberOf(heading: string): string {
  return phaseNumber.exec(heading)?.[1] ?? "";
}

/** "Phase 1: Build" becomes "Phase 2: Build" when another phase comes before it. */
export function withoutPhaseNumber(heading: string): string {
  return heading.replace(phaseNumber, "");
}
