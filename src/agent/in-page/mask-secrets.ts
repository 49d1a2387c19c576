import { programEnd } from "./ending.ts";
import { isSecret } from "./secrets.ts";
import { isTextField } from "./text-fields.ts";

const property = "-webkit-text-security";
/** The owner works with these fields: a picture that got lost must not hide them from him for long. */
const longestPictureMs = 10_000;

let masked: { element: HTMLElement; before: string; priority: string }[] = [];
/** Those that are being taken now, each with what ends it if nobody does. */
const pictures = new Map<string, ReturnType<typeof setTimeout>>();

/**
 * Has fields that show a password or a one-time code, and whatever shows a service's key, draw dots, until it was called with
 * false for each picture. Gives how many do. What hasn't been read yet may hold closed parts and frames that nobody knows of.
 */
export function maskSecrets(picture: string, isMasked: boolean, keyPattern: string): { count: number; isRead: boolean } {
  clearTimeout(pictures.get(picture));
  pictures.delete(picture);
  if (isMasked) pictures.set(picture, setTimeout(() => maskSecrets(picture, false, keyPattern), longestPictureMs));
  uncover();
  if (pictures.size > 0) mask(document.documentElement, new RegExp(keyPattern));
  return { count: masked.length, isRead: "__vyraElementMap" in globalThis };
}

function uncover(): void {
  for (const { element, before, priority } of masked) element.style.setProperty(property, before, priority);
  masked = [];
}

programEnd.addEventListener("abort", uncover);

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
