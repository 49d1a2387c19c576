import { mapTexts, shortestHidden } from "../vault/known-secrets.ts";
import { base64Forms, writtenForms } from "../vault/secret-forms.ts";

/** A service's answer without the key that it got. Some repeat it, and a model reads the answer. */
export function withoutKey(answer: unknown, key: string): unknown {
  // Of "name:secret", services tell both apart.
  const secrets = [key, key.slice(key.indexOf(":") + 1)].filter((secret) => secret.length >= shortestHidden);
  const forms = [...new Set(secrets.flatMap((secret) => [...writtenForms(secret), ...base64Forms(secret)]))].toSorted((one, other) => other.length - one.length);
  return forms.length === 0 ? answer : mapTexts(answer, (text) => forms.reduce((left, form) => left.replaceAll(form, "•••"), text));
}
