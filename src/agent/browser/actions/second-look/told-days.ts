/** Seconds or milliseconds since 1970, from 2020 to 2040. */
const moment = /(?<![\w.-])(1[5-9]\d{8}|2[01]\d{8})(\d{3})?(?![\w-]|\.\d)/g;

const toldDay = new RegExp(`(${moment.source}) \\([A-Z][a-z]+,? \\d[^()]*\\)`, "g");

const minuteMs = 60_000;

/** "start: 1799308800" with the day and hour that it means for the owner. Many a request says when it was sent, which tells nobody anything. */
export function withDays(text: string): string {
  return text.replace(moment, (number, seconds: string) => {
    if (Math.abs(Number(seconds) * 1000 - Date.now()) < minuteMs) return number;
    const day = new Date(Number(seconds) * 1000).toLocaleString("en-GB", { weekday: "long", day: "numeric", month: "long", year: "numeric", hour: "2-digit", minute: "2-digit" });
    return `${number} (${day})`;
  });
}

export function withoutDays(text: string): string {
  return text.replace(toldDay, "$1");
}
