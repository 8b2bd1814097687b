/** What keeps the till from its own files, in words that a shopkeeper can act on. The page knows them by these sentences. */
export const storageTroubles = {
  full: "Le disque de l’ordinateur est plein. Libérez de la place, puis réessayez.",
  tight:
    "Il reste trop peu de place sur le disque de l’ordinateur pour une sauvegarde. Libérez de la place, puis réessayez.",
  forbidden:
    "L’utilisateur de cet ordinateur n’a pas le droit d’écrire dans les fichiers de la caisse. Ouvrez la session habituelle de l’ordinateur, puis réessayez.",
  locked:
    "Un autre programme occupe les fichiers de la caisse, comme un antivirus ou une copie. Attendez qu’il ait fini, puis réessayez.",
  newer: "Ces données viennent d’une version plus récente de Orvela POS. Mettez à jour cet ordinateur, puis réessayez.",
} as const;

export const isStorageTrouble = (message: string): boolean =>
  Object.values(storageTroubles).some((sentence) => sentence === message);
