import { webAddressesIn } from "#common/text/web-addresses.ts";

const ownServer = /(?:https?:\/\/)?(?:localhost|127\.0\.0\.1|\[::1\])(?![\w.-])[^\s"'`]*/gi;
/** Programs that bring what others have written, and calls that do so in a line of code. */
const fetches = new RegExp(
  "(?<![\\w./-])(?:curl|wget|iwr|irm|invoke-webrequest|invoke-restmethod|https?|xh|aria2c|lynx|w3m|ssh|scp|sftp|rsync|ftp|telnet|ncat|nc"
    + "|gh|glab|whois|dig|nslookup|(?:npm|pnpm|yarn) (?:view|info|show|search))(?:\\.exe)?(?= )"
    + "|\\bfetch\\(|\\b(?:axios|requests|httpx|https?)\\.(?:get|post|request)|\\burl(?:lib|open)\\b|\\bNet::HTTP\\b|\\bWebClient\\b|\\bHttpClient\\b",
  "i",
);
const webPage = /^\s*(?:<!doctype html|<html[\s>]|HTTP\/\d(?:\.\d)? \d{3}\b)/im;

/** Whether what a command printed comes from another computer. The owner's own servers on this one don't count. */
export function isFetched(command: string, output: string): boolean {
  const elsewhere = command.replace(ownServer, "");
  if (webAddressesIn(elsewhere).length > 0) return true;
  const asksOwnServer = elsewhere !== command;
  return !asksOwnServer && (fetches.test(command) || webPage.test(output));
}
