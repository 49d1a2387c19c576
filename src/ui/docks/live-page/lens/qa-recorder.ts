import { z } from "zod";
import type { QaFlowStep } from "#common/operations/live-page-operations.ts";
import { secretNames } from "#common/vault/secret-names.ts";
import { toPageScript } from "#platform/page-script/to-page-script.ts";
import type { LiveWebviewHandle } from "../LiveWebview.tsx";

const answerSchema = z.object({
  ok: z.literal(true),
  value: z.array(z.object({
    action: z.enum(["open", "click", "type", "choose", "key"]), selector: z.string(), label: z.string().optional(), value: z.string().optional(),
    url: z.string().optional(), isSecret: z.boolean().optional(),
  })),
});

/** Notes what the owner does on the page, and goes on with it when another page of the app follows. */
export async function recordSteps(page: LiveWebviewHandle): Promise<void> {
  await page.executeJavaScript(toPageScript(startRecorder, [Object.values(secretNames).join("|")]), { hasUserGesture: true });
}

/** What he has done; empty where nothing was recorded. */
export async function stopRecording(page: LiveWebviewHandle): Promise<QaFlowStep[]> {
  const answer = await page.executeJavaScript(toPageScript(endRecorder, []), { hasUserGesture: true });
  return answerSchema.safeParse(answer).data?.value ?? [];
}

/** Both run in the page. The steps stand in its session store, for a page that changes forgets all else. */
function startRecorder(names: string): void {
  const key = "__vyraQaSteps";
  const page = window as { __vyraQaStop?: () => void };
  page.__vyraQaStop?.();
  const secretField = new RegExp(`(?<!\\p{L})(?!pin code)(?:${names})(?!\\p{L})|^(?:user|login|new|old)? ?pass\\d*$|\\bcc ?(?:num|no|exp|csc)|\\bcard ?(?:number|no|num)\\b`, "iu");
  const oneTimeCode = /\botp\b|one time (?!purchase|payment)|\b(?:2fa|mfa|totp)\b|v[eé]rifica|bestätigungscode|sicherheitscode|\b(?:security|auth\w*|log ?in|sign ?in|access|confirmation|sms|backup|recovery|digit|the|your|enter|type) code\b|^code(?:$| (?:from|we|sent))/i;
  /** What a value is, whatever its field is called: a key of letters and digits, a payment card's number, an account's. */
  const isSecretValue = (text: string) => {
    const signs = text.replace(/[\s-]/g, "");
    const isKey = /^[\w.~+/=-]{20,}$/.test(text.trim()) && /[a-z]/i.test(text) && /\d/.test(text) && !/^\w+[.@/]\w+[.@/\w-]*$/.test(text.trim());
    const digits = /^\d{13,19}$/.test(signs) ? [...signs].reverse().map(Number) : [];
    const isCard = digits.length > 0 && digits.reduce((sum, digit, place) => sum + (place % 2 === 0 ? digit : digit * 2 - (digit > 4 ? 9 : 0)), 0) % 10 === 0;
    return isKey || isCard || /^[A-Z]{2}\d{2}[A-Z\d]{11,30}$/i.test(signs);
  };
  const plainWords = (text: string) => text.replace(/([a-z])([A-Z])/g, "$1 $2").replace(/[\s_-]+/g, " ").trim();

  function add(step: { action: string; selector: string; label?: string; value?: string; url?: string; isSecret?: boolean; name?: string }): void {
    const steps = JSON.parse(sessionStorage.getItem(key) ?? "[]") as (typeof step)[];
    const last = steps.at(-1);
    // The last word in a field is what counts.
    if (last?.action === "type" && step.action === "type" && last.selector === step.selector) steps.pop();
    sessionStorage.setItem(key, JSON.stringify([...steps, step].slice(-2000)));
  }

  function wasEnter(): boolean {
    const steps = JSON.parse(sessionStorage.getItem(key) ?? "[]") as { action: string; value?: string }[];
    return steps.at(-1)?.action === "key" && steps.at(-1)?.value === "Enter";
  }

  /** A form may have sent the page what was typed as part of its address. */
  function addressWithoutSecrets(): string {
    const steps = JSON.parse(sessionStorage.getItem(key) ?? "[]") as { isSecret?: boolean; name?: string }[];
    const query = new URLSearchParams(location.search);
    const secret = steps.filter(({ isSecret, name }) => isSecret && name && query.has(name));
    for (const { name = "" } of secret) query.set(name, "");
    return location.pathname + (secret.length > 0 ? `?${query}` : location.search);
  }

  function selectorOf(element: Element): string {
    const testId = element.getAttribute("data-testid");
    if (testId) return `[data-testid=${JSON.stringify(testId)}]`;
    if (element.id) return `#${CSS.escape(element.id)}`;
    const tag = element.tagName.toLowerCase();
    const { name, type, value } = element as HTMLInputElement;
    if (name && typeof name === "string") return `${tag}[name=${JSON.stringify(name)}]${type === "radio" ? `[value=${JSON.stringify(value)}]` : ""}`;
    const parent = element.parentElement;
    return parent ? `${selectorOf(parent)} > ${tag}:nth-child(${[...parent.children].indexOf(element) + 1})` : tag;
  }

  function labelOf(element: Element): string {
    const labels = (element as HTMLInputElement).labels;
    return (element.getAttribute("aria-label") || labels?.[0]?.textContent || (element as HTMLElement).innerText || "").trim().slice(0, 80);
  }

  function onClick(event: MouseEvent): void {
    const target = event.target as Element;
    const element = target.closest("a, button, [role], summary, label, input[type=checkbox], input[type=radio]") ?? target;
    // A label hands its click on to its field, which tells it again; so does a form that Enter sends to its button.
    const isHandedOn = element instanceof HTMLLabelElement && element.control && element.control !== target;
    if (!event.isTrusted || isHandedOn || (event.detail === 0 && wasEnter())) return;
    add({ action: "click", selector: selectorOf(element), label: labelOf(element) });
  }

  /** With each key: once the owner presses Enter, the field must stand in the list already. */
  function onInput(event: Event): void {
    const field = event.target as HTMLInputElement;
    if (field.type === "checkbox" || field.type === "radio" || field.type === "file") return;
    const about = [field.autocomplete, field.name, field.id, field.placeholder, labelOf(field)].map((text) => plainWords(text ?? ""));
    // A one-time code often has a field for each digit, which says nothing of itself. ZIP codes and promo codes are no secrets.
    const isSecret = field.type === "password" || field.maxLength === 1 || isSecretValue(field.value ?? "") || about.some((text) => secretField.test(text) || oneTimeCode.test(text));
    add({
      action: field.tagName === "SELECT" ? "choose" : "type", selector: selectorOf(field), label: labelOf(field),
      ...(isSecret ? { isSecret, name: field.name } : { value: field.value ?? field.innerText }),
    });
  }

  function onKey(event: KeyboardEvent): void {
    if (event.key === "Enter" || event.key === "Escape") add({ action: "key", selector: selectorOf(event.target as Element), value: event.key });
  }

  if (sessionStorage.getItem(key) === null) sessionStorage.setItem(key, "[]");
  add({ action: "open", selector: "", url: addressWithoutSecrets() });
  addEventListener("click", onClick, true);
  addEventListener("input", onInput, true);
  addEventListener("keydown", onKey, true);
  page.__vyraQaStop = () => {
    removeEventListener("click", onClick, true);
    removeEventListener("input", onInput, true);
    removeEventListener("keydown", onKey, true);
  };
}

function endRecorder(): unknown {
  (window as { __vyraQaStop?: () => void }).__vyraQaStop?.();
  const steps: unknown = JSON.parse(sessionStorage.getItem("__vyraQaSteps") ?? "[]");
  sessionStorage.removeItem("__vyraQaSteps");
  return steps;
}
