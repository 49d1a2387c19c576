/**
 * One wish, one deed. The second click of a double click belongs to what the first one hit: where that has gone, as a
 * deleted row or a confirmed dialog, it would delete the next row, or press what lay below. And Enter, held down, would
 * press again and again. Gives back what ends it.
 */
export function dropStrayPresses(): () => void {
  let hit: Element | null = null;
  const checkClick = (event: MouseEvent) => {
    const control = event.target instanceof Element ? event.target.closest(pressed) : null;
    if (event.detail <= 1) hit = control;
    else if (hit && control && control !== hit && !control.closest("[data-quick-clicks]")) {
      event.preventDefault();
      event.stopPropagation();
    }
  };
  const checkKey = (event: KeyboardEvent) => {
    if (event.repeat && event.key === "Enter" && event.target instanceof Element && event.target.matches(`${pressed}, input`)) event.preventDefault();
  };
  window.addEventListener("click", checkClick, true);
  window.addEventListener("keydown", checkKey, true);
  return () => {
    window.removeEventListener("click", checkClick, true);
    window.removeEventListener("keydown", checkKey, true);
  };
}

const pressed = "button, a, [role=menuitem]";
