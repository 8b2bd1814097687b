// What an image of the catalog may be. A form can tell before it reads the file; the service checks again.

export const imageTypes = ["image/png", "image/jpeg", "image/webp", "image/gif"] as const;
export type ImageType = (typeof imageTypes)[number];

export const maxImageBytes = 5 * 1024 * 1024;
