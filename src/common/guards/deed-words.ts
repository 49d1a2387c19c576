import { decoded } from "../text/decoded.ts";
import { wordsIn } from "../text/words-in.ts";

/** A word too many only costs a look, and one too few is found by what is sent: so the list needn't be whole. */
const deeds = new RegExp(
  "^(?:accept|activate|add|approve|archive|block|book|buy|cancel|charge|checkout|claim|clear|close|confirm|deactivate|decline|del|delete|destroy|disable|dismiss|donate|drop|redeem|enable|erase|execute|freeze|"
    + "grant|install|invite|join|leave|logoff|logout|merge|move|mute|off|optin|optout|out|pause|pay|publish|purchase|purge|refund|reject|release|remove|renew|replace|reserve|reset|resign|restart|restore|"
    + "revoke|rm|run|save|schedule|send|share|signout|stop|submit|subscribe|suspend|terminate|toggle|transfer|trash|trigger|unblock|unfollow|uninstall|unlock|unsubscribe|update|upgrade|upload|vote|wipe|withdraw|"
    + "abbestell\\p{L}*|abmeld\\p{L}*|annehm\\p{L}*|bestell(?:en|ung)|bestätig\\p{L}*|bestaetig\\p{L}*|bezahl\\p{L}*|buchen|einl(?:ö|oe)s\\p{L}*|entfern\\p{L}*|freigeb\\p{L}*|kauf(?:en)?|kündig\\p{L}*|kuendig\\p{L}*|lösch\\p{L}*|loesch\\p{L}*|"
    + "send(?:en)?|sperr\\p{L}*|storn\\p{L}*|überweis\\p{L}*|ueberweis\\p{L}*|acept\\p{L}*|anul\\p{L}*|borr\\p{L}*|cancel\\p{L}*|compr\\p{L}*|confirm\\p{L}*|elimin\\p{L}*|enviar|pagar|reserv\\p{L}*|achet\\p{L}*|annul\\p{L}*|"
    + "effac\\p{L}*|envoy\\p{L}*|payer|résili\\p{L}*|resili\\p{L}*|supprim\\p{L}*|valid(?:er|ez)|acquist\\p{L}*|invia|paga|verwijder\\p{L}*|bevestig\\p{L}*|betal\\p{L}*|usu[nń]\\p{L}*|zapłać|удалить|оплатить|отменить)$",
  "u",
);
const longestCommand = 3;

/** Whether an address, or the link that leads there, may do something as soon as it is opened, as "/bookings/7/cancel" and "?logout=1" do. */
export function soundsLikeDeed(address: string, linkText = ""): boolean {
  const { pathname = "", search = "", hash = "" } = URL.parse(address) ?? {};
  const spaced = decoded(`${pathname} ${search} ${hash}`).replace(/(?<=\p{Ll})(?=\p{Lu})/gu, " ");
  const link = wordsIn(linkText);
  // "How to delete a client" is the title of a page.
  return [...wordsIn(spaced), ...(link.length <= longestCommand ? link : [])].some((word) => deeds.test(word));
}
