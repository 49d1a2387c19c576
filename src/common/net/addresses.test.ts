/*
 * Pins how an address is read and what is then decided from it. A text becomes a URL, hostOf
 * brings its host into one spelling, and the checks for loopback, metadata and private hosts are
 * asked about that spelling. The later tables cover the domain under which an address is filed and
 * whether two addresses share accounts. Most rows come in near pairs, where a small change of
 * spelling turns the result.
 */
import { describe, expect, it } from "vitest";
import { addressWithoutHttps, hostOf, parseAddress, parseWebAddress } from "./address.ts";
import { isLocalServerUrl } from "./local-server.ts";
import { isLoopbackHost, isMetadataHost, isPrivateHost } from "./private-address.ts";
import { hasSameAccounts } from "./public-site.ts";
import { extractRegistrableDomain } from "./registrable-domain.ts";

describe("parseAddress", () => {
  // "nas:8080" is a host with its port and no scheme. Only this machine itself gets http, so
  // "localhost.shop.test" gets https. The line break in "java\nscript:" is dropped before the
  // scheme is looked for, or the text would pass for a host.
  it.each([
    ["shop.test/cart?x=1", "https://shop.test/cart?x=1"],
    ["  HTTP://Shop.Test  ", "http://shop.test/"],
    ["shop.test:8443/x", "https://shop.test:8443/x"],
    ["nas:8080", "https://nas:8080/"],
    ["localhost:3000", "http://localhost:3000/"],
    ["127.0.0.1", "http://127.0.0.1/"],
    ["localhost.shop.test", "https://localhost.shop.test/"],
    ["http:\\\\shop.test\\x", "http://shop.test/x"],
    ["java\nscript:1/alert(1)", "javascript:1/alert(1)"],
    ["\0\u0001 file:///etc/passwd", "file:///etc/passwd"],
    ["vyra-app://bot_1/workspace-app.html", "vyra-app://bot_1/workspace-app.html"],
    ["two words", undefined],
    ["", undefined],
  ])("reads %j as a browser would", (text, href) => {
    expect(parseAddress(text)?.href).toBe(href);
  });

  it("tries http only where https was a guess and the site has none", () => {
    const refused = "The site refused the connection. (ERR_CONNECTION_REFUSED)";
    expect(addressWithoutHttps("shop.test/a", refused)).toBe("http://shop.test/a");
    expect(addressWithoutHttps("https://shop.test/a", refused)).toBe("");
    // A certificate error proves that the site does speak https, so there is no falling back.
    expect(addressWithoutHttps("shop.test/a", "(ERR_CERT_DATE_INVALID)")).toBe("");
  });

  it("gives web pages only when asked for them", () => {
    expect(parseWebAddress("shop.test")?.href).toBe("https://shop.test/");
    expect(parseWebAddress("javascript:alert(1)")).toBeNull();
  });
});

it.each([
  ["http://127.1/", "127.0.0.1", "loopback"],
  ["http://[::1]:80/", "::1", "loopback"],
  ["http://0.0.0.0/", "0.0.0.0", "loopback"],
  ["http://app.localhost/", "app.localhost", "loopback"],
  ["http://[::ffff:192.168.1.5]/", "192.168.1.5", "private"],
  ["http://100.80.1.1/", "100.80.1.1", "private"],
  ["http://[fd00::1]/", "fd00::1", "private"],
  ["http://printer.local./", "printer.local", "private"],
  ["http://[::ffff:169.254.169.254]/", "169.254.169.254", "metadata"],
  ["http://metadata.google.internal./", "metadata.google.internal", "metadata"],
  ["http://[64:ff9b::a9fe:a9fe]/", "64:ff9b::a9fe:a9fe", "metadata"],
  ["http://[2002:a9fe:a9fe::]/", "2002:a9fe:a9fe::", "metadata"],
  ["http://[::a9fe:a9fe]/", "::a9fe:a9fe", "metadata"],
  ["http://[fd00:0ec2:0::254]/", "fd00:ec2::254", "metadata"],
  ["http://168.63.129.16/", "168.63.129.16", "metadata"],
  ["http://172.32.0.1/", "172.32.0.1", "public"],
  ["http://10.shop.test/", "10.shop.test", "public"],
])("%s is a %s host: %s", (address, host, kind) => {
  expect(hostOf(new URL(address))).toBe(host);
  expect(isLoopbackHost(host)).toBe(kind === "loopback");
  expect(isMetadataHost(host)).toBe(kind === "metadata");
  // Loopback hosts must count as private as well. For metadata hosts the answer is left open.
  if (kind !== "metadata") expect(isPrivateHost(host)).toBe(kind !== "public");
});

it.each([
  ["HTTP://LocalHost:3020/x", true],
  ["https://[::1]/", true],
  ["http://localhost@shop.test/", false],
  ["http://localhost.shop.test/", false],
  ["http://192.168.1.5:3000/", false],
  ["localhost:3000", false],
])("%s is a local server: %s", (address, isLocal) => {
  expect(isLocalServerUrl(address)).toBe(isLocal);
});

// Some hosts keep a domain of their own: mail.google.com stays whole where maps.google.com becomes
// google.com, and acme.okta.com isn't cut to okta.com. Others are filed under another name, as
// youtu.be under youtube.com. An address without a host gives "".
it.each([
  ["https://shop.example.com/x", "example.com"],
  ["www.mail.google.com", "mail.google.com"],
  ["https://maps.google.com", "google.com"],
  ["https://console.cloud.google.com/apis", "console.cloud.google.com"],
  ["acme.okta.com", "acme.okta.com"],
  ["a.b.shop.co.uk", "shop.co.uk"],
  ["co.uk", "co.uk"],
  ["https://online.bank.co.za/login", "bank.co.za"],
  ["shop.com.mx", "shop.com.mx"],
  ["https://www.messenger.com/t/1", "facebook.com"],
  ["https://youtu.be/abc", "youtube.com"],
  ["httpbin.org/get", "httpbin.org"],
  ["http://192.168.1.5:8123/", "192.168.1.5"],
  ["http://localhost:3000", "localhost"],
  ["about:blank", ""],
  ["no address", ""],
])("the agent's rules for %s are kept under %j", (address, domain) => {
  expect(extractRegistrableDomain(address)).toBe(domain);
});

it.each([
  ["https://login.shop.com.mx", "https://shop.com.mx/cart", true],
  ["https://one.com.mx", "https://other.com.mx", false],
  ["https://one.github.io", "https://other.github.io", false],
  ["https://github.io", "https://one.github.io", false],
  ["http://127.0.0.1:3000", "http://10.0.0.1:3000", false],
  ["https://outlook.com", "https://login.microsoftonline.com/common", true],
  ["gmail.com", "https://accounts.google.com/v3/signin", true],
  ["gmail.com", "https://google.com.evil.test", false],
  ["http://localhost:3000", "localhost", true],
  ["not an address", "no address", false],
])("what was saved for %s may be used on %s: %s", (one, other, isSame) => {
  expect(hasSameAccounts(one, other)).toBe(isSame);
});
