/**
 * Runs in the page: how far it is scrolled, or the largest part of it that is. With a `place`, it goes there as soon as there
 * is enough to scroll.
 */
export async function scrollPlace(place: number | null): Promise<number> {
  const findScrolled = () => {
    const page = document.scrollingElement ?? document.documentElement;
    if (page.scrollHeight > page.clientHeight + 4) return page;
    const areaOf = ({ clientWidth, clientHeight }: Element) => clientWidth * clientHeight;
    const parts = [...document.querySelectorAll("*")].filter((element) => {
      return element.scrollHeight > element.clientHeight + 4 && /auto|scroll|overlay/.test(getComputedStyle(element).overflowY);
    });
    return parts.toSorted((one, other) => areaOf(other) - areaOf(one))[0] ?? page;
  };
  for (let look = 0; place !== null && look < 40; look += 1) {
    findScrolled().scrollTo({ top: place, behavior: "instant" });
    if (Math.abs(findScrolled().scrollTop - place) < 2) break;
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  return findScrolled().scrollTop;
}
