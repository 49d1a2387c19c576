import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { withoutTypedPasswords } from "#common/vault/typed-passwords.ts";
import { closeSecureBlock, forgetAnswer, holdsBackSecret, letSecretPass, noteFormShown, secureBlock } from "./secure-block.ts";

const message = "My password is hunter22";
const showForm = () => noteFormShown(secureBlock.getState()?.number ?? 0);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  forgetAnswer();
  closeSecureBlock();
});

test("a secret is sent by a second Enter, but not by a key that is held down", () => {
  expect(holdsBackSecret("Hello")).toBe(false);
  expect(holdsBackSecret(message)).toBe(true);
  // The form still loads.
  vi.advanceTimersByTime(5000);
  expect(holdsBackSecret(message)).toBe(true);
  showForm();
  for (let pressed = 0; pressed < 40; pressed += 1) {
    expect(holdsBackSecret(message)).toBe(true);
    vi.advanceTimersByTime(pressed === 0 ? 500 : 30);
  }
  expect(secureBlock.getState()).toMatchObject({ mode: "login", isHoldingBack: true, detection: { secret: "hunter22" } });
  vi.advanceTimersByTime(1000);
  expect(holdsBackSecret("My password is hunter23")).toBe(true);
  showForm();
  vi.advanceTimersByTime(1000);
  expect(holdsBackSecret("Now my password is hunter23")).toBe(false);
  expect(secureBlock.getState()).toBeNull();
  // Whoever is only asked about the work doesn't get it.
  expect(withoutTypedPasswords("Now my password is hunter23")).toBe("Now my password is •••");
  // The answer was for that message alone.
  expect(holdsBackSecret("My password is hunter23")).toBe(true);
  letSecretPass("hunter23");
  expect(holdsBackSecret("My password is hunter23")).toBe(false);
});
