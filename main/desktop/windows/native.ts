// What all calls into the libraries of Windows share. Functions and constants keep the names that Windows gives them.
import koffi from "koffi";

export type Handle = bigint;

export const kernel32 = koffi.load("kernel32.dll");
export const GetLastError = kernel32.func("uint32 GetLastError()");

/** Consecutive members of a structure that have the same type. */
export const members = (type: string, ...names: string[]) => Object.fromEntries(names.map((name) => [name, type]));

/** The UTF-16 text at the start of a buffer, up to its terminating zero. */
export const readText = (buffer: Buffer): string => buffer.toString("utf16le").split("\0", 1).join("");

/** The error for the call that has just failed. */
export const callFailed = (message: string) => new Error(`${message} (erreur Windows ${GetLastError()}).`);
