import { isSecret } from "./secrets.ts";
import { isTextField } from "./text-fields.ts";

const property = "-webkit-text-security";
/** A picture that got lost must not hide the fields for ever. */
const longestPictureMs = 10_000;

let masked: { element: HTMLElement; before: string; priority: string }[] = [];
/** The pictures that are being taken now, with the time at which each began. */
const pictures = new Map<string, number>();

/**
 * Has fields that show a password or a one-time code, and whatever shows a service's key, draw dots, until it was called with
 * false for each picture. Gives how many do. What hasn't been read yet may hold closed parts and frames that nobody knows of.
 */
export function maskSecrets(picture: string, isMasked: boolean, keyPattern: string): { count: number; isRead: boolean } {
  pictures.delete(picture);
  for (const [id, begunAt] of pictures) if (Date.now() - begunAt > longestPictureMs) pictures.delete(id);
  if (isMasked) pictures.set(picture, Date.now());
  for (const { element, before, priority } of masked) element.style.setProperty(property, before, priority);
  masked = [];
  if (pictures.size > 0) mask(document.documentElement, new RegExp(keyPattern));
  return { count: masked.length, isRead: "__vyraElementMap" in globalThis };
}

function mask(root: ParentNode, key: RegExp): void {
  for (const element of root.querySelectorAll<HTMLElement>("*")) {
    if (element.shadowRoot) mask(element.shadowRoot, key);
    if (!showsSecret(element, key)) continue;
    const { style } = element;
    masked.push({ element, before: style.getPropertyValue(property), priority: style.getPropertyPriority(property) });
    style.setProperty(property, "disc", "important");
  }
}

function showsSecret(element: Element, key: RegExp): boolean {
  if (/^(?:script|style)$/.test(element.localName)) return false;
  if (isTextField(element)) return element.value !== "" && element.type !== "password" && (isSecret(element) || key.test(element.value));
  return Array.from(element.childNodes).some((node) => node.nodeType === Node.TEXT_NODE && key.test(node.nodeValue ?? ""));
}
