const source = /^(?:xlink:)?href$|^src(?:set)?$/i;
const ownSource = /^\s*(?:#|data:image\/)/i;
/** Styles that load something, or hide their words. A "#" names a part of the picture itself. */
const loadingStyle = /url\(\s*["']?(?!["'#\s])|@import|image-set|\\/i;

/**
 * Takes from SVG markup what would load something as soon as it is shown: a model can write into an address what it read
 * elsewhere. Of a picture, an empty frame stays.
 */
export function withoutLoads(svg: string): string {
  // This document is never shown, and loads nothing itself.
  const { body } = new DOMParser().parseFromString(svg, "text/html");
  for (const element of body.querySelectorAll("*")) {
    if (element.localName === "style" && loadingStyle.test(element.textContent ?? "")) element.remove();
    for (const { name, value } of [...element.attributes]) {
      const isLook = !/^(?:data-|aria-|class$|id$)/.test(name);
      const loads = source.test(name) ? !ownSource.test(value) : isLook && loadingStyle.test(value);
      if (loads && element.localName !== "a") element.removeAttribute(name);
    }
    if (element.localName === "image" && !element.hasAttribute("href")) element.replaceWith(frameOf(element));
    // In its own window a page would take the studio's place.
    if (element.localName === "a") element.setAttribute("target", "_blank");
  }
  return body.innerHTML;
}

function frameOf(picture: Element): Element {
  const frame = picture.ownerDocument.createElementNS("http://www.w3.org/2000/svg", "rect");
  for (const name of ["x", "y", "width", "height"]) frame.setAttribute(name, picture.getAttribute(name) ?? "0");
  frame.setAttribute("style", "fill:none;stroke:#71717A;stroke-dasharray:4 3");
  return frame;
}
