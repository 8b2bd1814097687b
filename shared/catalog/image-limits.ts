// What an image of the catalog may be. A form can tell before it reads the file; the service checks again.

export const imageTypes: readonly string[] = ["image/png", "image/jpeg", "image/webp", "image/gif"];

export const maxImageBytes = 5 * 1024 * 1024;
