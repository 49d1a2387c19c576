// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { getDeviceInstallId } from "./account-identity.ts";

it("keeps one install id, and takes the common one where nothing can be stored", () => {
  const id = getDeviceInstallId();
  expect(id).toMatch(/^dev_\d{13}_[0-9a-z]{8}$/);
  expect(getDeviceInstallId()).toBe(id);
  vi.spyOn(globalThis, "localStorage", "get").mockReturnValue(undefined as unknown as Storage);
  expect([getDeviceInstallId(), getDeviceInstallId()]).toEqual(["rut_arethtikn_hxfvlng34", "rut_arethtikn_hxfvlng34"]);
});
