/** Hands a text to the person as a file, such as an export for a spreadsheet. */
export function saveTextFile(fileName: string, content: string, type = "text/csv;charset=utf-8"): void {
  saveFile(fileName, new Blob([content], { type }));
}

export function saveFile(fileName: string, content: Blob): void {
  const address = URL.createObjectURL(content);
  const link = document.createElement("a");
  link.href = address;
  link.download = fileName;
  link.click();
  // Released only after the browser has begun to read it.
  setTimeout(() => URL.revokeObjectURL(address));
}
