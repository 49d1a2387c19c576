const telling = /^(?:unsafe-url|no-referrer-when-downgrade|always|default)$/i;
const short = "strict-origin-when-cross-origin";

/**
 * To be called as something is pressed: where it leads, another site hears from which one somebody comes. The address of the page itself, which some pages
 * would have told as well, may name a customer.
 */
export function keepAddress(pressed: Element): void {
  for (const rule of document.querySelectorAll<HTMLMetaElement>("meta[name=referrer i]")) if (telling.test(rule.content)) rule.content = short;
  const link = pressed.closest("[referrerpolicy]");
  if (link && telling.test(link.getAttribute("referrerpolicy") ?? "")) link.setAttribute("referrerpolicy", short);
}
