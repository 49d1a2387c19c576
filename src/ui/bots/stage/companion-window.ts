/** Shows nothing but a bot's face: the main window tells it how that moves. */
export function isCompanionFace(): boolean {
  return parameter("popoutCompanion") === "1";
}

/** A window beside the studio that belongs to one bot. */
export function isPopoutCompanionWindow(): boolean {
  return isCompanionFace() || Boolean(parameter("popoutAgent"));
}

function parameter(name: string): string | null {
  return typeof location === "undefined" ? null : new URLSearchParams(location.search).get(name);
}
