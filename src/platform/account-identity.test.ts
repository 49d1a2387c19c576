// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { getDeviceInstallId, getPairedFleetToken } from "./account-identity.ts";

it("takes the paired fleet token from its own place, else from the account", () => {
  const [own, accounts] = ["a".repeat(64), "b".repeat(64)];
  localStorage.setItem("daravor_master_account_cache_v1", JSON.stringify({ fleetToken: accounts }));
  // One character short at 63, so the length check passes it over and the account's token is found
  // next.
  localStorage.setItem("svbitsv_ozluhy_ghobj_amdss_d8", own.slice(1));
  expect(getPairedFleetToken()).toBe(accounts);
  // The blank and the line break are trimmed before the length is measured: 66 characters become
  // 64.
  localStorage.setItem("svbitsv_ozluhy_ghobj_amdss_d8", ` ${own}\n`);
  expect(getPairedFleetToken()).toBe(own);
  localStorage.clear();
  // This parses to null, and taking a field out of null throws; the catch makes an empty token of
  // it.
  localStorage.setItem("daravor_master_account_cache_v1", "null");
  expect(getPairedFleetToken()).toBe("");
});

it("keeps one install id, and takes the common one where nothing can be stored", () => {
  const id = getDeviceInstallId();
  expect(id).toMatch(/^dev_\d{13}_[0-9a-z]{8}$/);
  expect(getDeviceInstallId()).toBe(id);
  vi.spyOn(globalThis, "localStorage", "get").mockReturnValue(undefined as unknown as Storage);
  expect([getDeviceInstallId(), getDeviceInstallId()]).toEqual(["rut_arethtikn_hxfvlng34", "rut_arethtikn_hxfvlng34"]);
});
