/** What the last look at a sign-in page has found. */
export interface SignInControls {
  userField: HTMLInputElement;
  passwordField: HTMLInputElement;
  /** Where the same new password goes once more. */
  repeatField: HTMLInputElement;
  submit: Element;
  /** Offers the password where the page would rather send a code or a link. */
  passwordSwitch: Element;
  /** Opens the form. */
  opener: Element;
}

export type SignInControl = keyof SignInControls;

export const controls: Partial<SignInControls> = {};
