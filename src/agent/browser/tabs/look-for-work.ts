/** The host finds its way into a frame by its place in here. */
interface FramedWorld {
  daravorFrames?: Element[];
}

/**
 * Runs in the page: whether it holds or does something that a reload would end. `frames` is how many documents it holds in
 * turn.
 */
export async function lookForWork(): Promise<{ isAtWork: boolean; frames: number }> {
  const world = globalThis as FramedWorld;
  const readAll = (root: ParentNode): Element[] => {
    const own = [...root.querySelectorAll("*")];
    return [...own, ...own.flatMap(({ shadowRoot }) => (shadowRoot ? readAll(shadowRoot) : []))];
  };
  const all = readAll(document);
  const isFilledIn = (element: Element) => {
    if (element.localName === "select") {
      const options = [...(element as HTMLSelectElement).options];
      const isPreset = options.some(({ defaultSelected }) => defaultSelected);
      return isPreset ? options.some(({ selected, defaultSelected }) => selected !== defaultSelected) : (element as HTMLSelectElement).selectedIndex > 0;
    }
    if (!/^(?:input|textarea)$/.test(element.localName)) return (element as HTMLElement).isContentEditable && /\S/.test(element.textContent ?? "");
    const { type, value, defaultValue, checked, defaultChecked } = element as HTMLInputElement;
    if (/^(?:hidden|submit|button|reset|image)$/.test(type)) return false;
    return /^(?:checkbox|radio)$/.test(type) ? checked !== defaultChecked : value.trim() !== "" && value.trim() !== defaultValue.trim();
  };
  const plays = (element: Element) => {
    if (!/^(?:audio|video)$/.test(element.localName)) return false;
    const { paused, ended, muted, loop } = element as HTMLMediaElement;
    // Films without sound that begin anew all the time are decoration.
    return !paused && !ended && !(muted && loop);
  };
  const lengthOfText = () => document.documentElement.textContent?.length;
  const before = lengthOfText();
  const isBusy = document.readyState !== "complete" || navigator.mediaSession?.playbackState === "playing" || all.some((element) => isFilledIn(element) || plays(element));
  // An answer that is being written, or a list that is being filled.
  if (!isBusy) await new Promise((resolve) => setTimeout(resolve, 800));
  world.daravorFrames ??= all.filter(({ localName }) => localName === "iframe" || localName === "frame");
  return { isAtWork: isBusy || lengthOfText() !== before, frames: world.daravorFrames.length };
}
