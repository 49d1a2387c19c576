/** The owner's system, or the studio's lite mode, wants nothing that moves by itself. */
export function wantsStillPicture(): boolean {
  return document.documentElement.dataset["motion"] === "none" || matchMedia("(prefers-reduced-motion: reduce)").matches;
}
