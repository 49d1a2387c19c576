/**
 * Runs in the page: scrolls the longest list on by most of a screen, as some keep only the rows in view. Gives
 * whether there is more below.
 */
export function scrollOn(): boolean {
  const panes = [...document.querySelectorAll("*")].filter((element) => {
    return element.scrollHeight > element.clientHeight + 50 && element.clientHeight > 150 && /auto|scroll/.test(getComputedStyle(element).overflowY);
  });
  const page = document.scrollingElement ?? document.documentElement;
  const longest = panes.sort((one, other) => other.scrollHeight - one.scrollHeight)[0] ?? page;
  return [longest, page].map((pane) => {
    pane.scrollBy({ top: pane.clientHeight * 0.85, behavior: "instant" });
    return pane.scrollTop + pane.clientHeight < pane.scrollHeight - 2;
  }).includes(true);
}
