import { createContext } from "react";

/** Opens the dialog in which the owner chooses provider and model and pastes the key. */
export const ModelChoiceContext = createContext<() => void>(() => {});
