const selector = /^(?:[a-z][\w-]*)?(?:[#.][a-z_][\w-]*|\[[a-z][^\]]*\])/i;

/** Whether a text finds an element by its code, and isn't what the page calls it. */
export function isPageSelector(text: string): boolean {
  return selector.test(text);
}
