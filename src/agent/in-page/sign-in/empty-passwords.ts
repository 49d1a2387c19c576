import { controls } from "./controls.ts";
import { allElements } from "./parts.ts";

/** A page can show a password as plain text, or read it later. */
export function emptyPasswords(): void {
  const fields = allElements().filter((element) => element.matches("input[type=password]")) as HTMLInputElement[];
  for (const field of new Set([...fields, controls.passwordField, controls.repeatField])) {
    if (!field?.value) continue;
    field.value = "";
    // Many pages keep what was typed beside the field, and would write it back.
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }
}
