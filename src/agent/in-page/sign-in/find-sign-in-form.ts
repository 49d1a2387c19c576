import { findUnbuilt, isLoading } from "../building/unbuilt-parts.ts";
import { findSubmit, offersPassword, offersSignIn, saysToGoOn } from "./buttons.ts";
import { controls } from "./controls.ts";
import { allElements, canBeSeen } from "./parts.ts";
import { findPasswordFields } from "./password-fields.ts";
import { findUserField } from "./user-field.ts";

/** What a sign-in page offers at the moment. */
export interface SignInForm {
  hasUserField: boolean;
  /** The user name has to be typed: the field is empty or holds another one. */
  needsUserName: boolean;
  hasPasswordField: boolean;
  /** In how many forms the password could go. */
  formCount: number;
  /** The password is a new one, which the page wants twice. */
  hasRepeatField: boolean;
  hasSubmit: boolean;
  /** A page that would rather send a code or a link offers the password as well. */
  canUsePassword: boolean;
  /** There is no form yet, but something that opens one. */
  canOpenForm: boolean;
  /** The page says that there is more to come, which may be the form. */
  isUnbuilt: boolean;
}

/** Finds the form to sign in with, past search boxes, newsletters, new accounts and traps for robots. `place`: which one, where there are several. */
export function findSignInForm(userName: string, place = 0): SignInForm {
  const all = allElements();
  const fillable = (all as HTMLInputElement[]).filter((element) =>
    element.localName === "input" && !element.disabled && !element.readOnly && element.tabIndex >= 0
    && !/one-time-code/.test(element.autocomplete) && canBeSeen(element));
  const buttons = all.filter((element) =>
    element.matches("button, input[type=submit], input[type=button], input[type=image], a, [role=button], [role=link]") && canBeSeen(element));

  const { password, repeat, count } = findPasswordFields(fillable, place);
  let user = findUserField(fillable, password);
  const field = password ?? user;
  let submit = field && findSubmit(field, buttons);
  // A lone field for an address may be there for news as well.
  const isSignIn = password !== undefined || (submit && saysToGoOn(submit)) || /username|webauthn/.test(user?.autocomplete ?? "");
  if (!isSignIn) user = submit = undefined;
  const passwordSwitch = password ? undefined : buttons.find(offersPassword);
  const opener = password || user || passwordSwitch ? undefined : buttons.find(offersSignIn);

  Object.assign(controls, { userField: user, passwordField: password, repeatField: repeat, submit, passwordSwitch, opener });
  return {
    hasUserField: user !== undefined,
    needsUserName: user !== undefined && user.value.trim().toLowerCase() !== userName.trim().toLowerCase(),
    hasPasswordField: password !== undefined,
    formCount: count,
    hasRepeatField: repeat !== undefined,
    hasSubmit: submit !== undefined,
    canUsePassword: passwordSwitch !== undefined,
    canOpenForm: opener !== undefined,
    isUnbuilt: isLoading() || findUnbuilt().length > 0,
  };
}
