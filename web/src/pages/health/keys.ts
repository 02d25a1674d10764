/** A key as it is drawn: its code, its label, and how many units wide and rows high it is. */
export interface Key {
  code: string;
  label: string;
  width: number;
  height: number;
}

const key = (code: string, label: string, width = 1, height = 1): Key => ({
  code,
  label,
  width,
  height,
});
/** Keys whose codes are their labels behind the same word. */
const keys = (word: string, labels: string) => [...labels].map((label) => key(word + label, label));
const functionKeys = Array.from({ length: 12 }, (_, at) => key(`F${at + 1}`, `F${at + 1}`));

export const MAIN: Key[][] = [
  [key("Escape", "Esc"), ...functionKeys],
  [
    key("Backquote", "`"),
    ...keys("Digit", "1234567890"),
    key("Minus", "-"),
    key("Equal", "="),
    key("Backspace", "Backspace", 2),
  ],
  [
    key("Tab", "Tab", 1.5),
    ...keys("Key", "QWERTYUIOP"),
    key("BracketLeft", "["),
    key("BracketRight", "]"),
    key("Backslash", "\\", 1.5),
  ],
  [
    key("CapsLock", "Caps Lock", 1.75),
    ...keys("Key", "ASDFGHJKL"),
    key("Semicolon", ";"),
    key("Quote", "'"),
    key("Enter", "Enter", 2.25),
  ],
  [
    key("ShiftLeft", "Shift", 2.25),
    ...keys("Key", "ZXCVBNM"),
    key("Comma", ","),
    key("Period", "."),
    key("Slash", "/"),
    key("ShiftRight", "Shift", 2.75),
  ],
  [
    key("ControlLeft", "Ctrl", 1.5),
    key("MetaLeft", "Win", 1.25),
    key("AltLeft", "Alt", 1.25),
    key("Space", "Space", 6),
    key("AltRight", "Alt", 1.25),
    key("ContextMenu", "Menu", 1.25),
    key("ControlRight", "Ctrl", 1.5),
  ],
];

/** Null leaves a place empty. */
export const NAVIGATION: (Key | null)[][] = [
  [key("Insert", "Insert"), key("Home", "Home"), key("PageUp", "Page Up")],
  [key("Delete", "Delete"), key("End", "End"), key("PageDown", "Page Down")],
  [null],
  [null, key("ArrowUp", "↑"), null],
  [key("ArrowLeft", "←"), key("ArrowDown", "↓"), key("ArrowRight", "→")],
];

/** Four units a row. */
export const NUMBER_PAD: Key[] = [
  key("NumLock", "Num Lock"),
  key("NumpadDivide", "/"),
  key("NumpadMultiply", "*"),
  key("NumpadSubtract", "-"),
  ...keys("Numpad", "789"),
  key("NumpadAdd", "+", 1, 2),
  ...keys("Numpad", "456"),
  ...keys("Numpad", "123"),
  key("NumpadEnter", "Enter", 1, 2),
  key("Numpad0", "0", 2),
  key("NumpadDecimal", "."),
];

const codesOf = (drawn: (Key | null)[]) => drawn.flatMap((each) => each?.code ?? []);
const ALWAYS_SHOWN = codesOf([...MAIN, ...NAVIGATION].flat());
const ON_NUMBER_PAD = codesOf(NUMBER_PAD);

export const shownCodes = (withNumberPad: boolean) =>
  withNumberPad ? [...ALWAYS_SHOWN, ...ON_NUMBER_PAD] : ALWAYS_SHOWN;
export const isOnNumberPad = (code: string) => ON_NUMBER_PAD.includes(code);
