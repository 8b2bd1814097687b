// Answers the dialogs of Windows as a user would. It loads only on Windows.
import koffi from "koffi";
import type { Handle } from "../../main/desktop/windows/native.ts";

const user32 = koffi.load("user32.dll");
const FindWindowW = user32.func("void *FindWindowW(str16, str16)");
const IsWindowVisible = user32.func("int IsWindowVisible(void *)");
const PostMessageW = user32.func("int PostMessageW(void *, uint32, uintptr_t, intptr_t)");

const dialogClass = "#32770";
const WM_COMMAND = 0x111;
const buttonIds = { OK: 1, Cancel: 2 };

/**
 * Without a title, any window of the dialog class matches. Just the first one found is considered,
 * and if it is hidden the answer is null.
 */
export function findDialog(): Handle | null {
  const dialog = FindWindowW(dialogClass, null);
  return dialog && IsWindowVisible(dialog) ? dialog : null;
}

export function press(dialog: Handle, button: keyof typeof buttonIds): void {
  // Posting queues the message and returns at once, so the dialog may still be open afterwards.
  PostMessageW(dialog, WM_COMMAND, buttonIds[button], 0);
}
