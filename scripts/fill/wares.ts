// What a grocery in Cotonou has on its shelves: prices in francs, by size.
export type Ware = readonly [name: string, prices: Readonly<Record<string, number>>];

/**
 * The outer keys are category names, and other code refers to them as plain strings that the
 * compiler doesn't check. fillTaxes exempts products by the names Frais and Boulangerie, so
 * renaming one of these here alone would leave its products taxed at 18 %. The articles with
 * variants below name their categories in the same way. Within an article each size has its own
 * price, and sizes keep the order in which they are written. A size made of digits only would
 * break that, because JavaScript puts such keys first in an object.
 */
export const wares: Readonly<Record<string, readonly Ware[]>> = {
  Épicerie: [
    ["Riz parfumé", { "1 kg": 950, "5 kg": 4500, "25 kg": 21000 }],
    ["Riz étuvé", { "1 kg": 800, "5 kg": 3900 }],
    ["Huile végétale", { "50 cl": 750, "1 L": 1400, "5 L": 6500 }],
    ["Huile de palme", { "1 L": 1200, "5 L": 5600 }],
    ["Farine de blé", { "1 kg": 650, "5 kg": 3000 }],
    ["Farine de maïs", { "1 kg": 500 }],
    ["Gari", { "1 kg": 600, "5 kg": 2800 }],
    ["Sucre en morceaux", { "1 kg": 900 }],
    ["Sucre en poudre", { "500 g": 450, "1 kg": 850 }],
    ["Sel iodé", { "500 g": 200, "1 kg": 350 }],
    ["Spaghetti", { "250 g": 300, "500 g": 550 }],
    ["Macaroni", { "500 g": 550 }],
    ["Concentré de tomate", { "70 g": 150, "210 g": 400, "400 g": 700 }],
    ["Sardines à l’huile", { "125 g": 600 }],
    ["Thon entier", { "160 g": 1100 }],
    ["Haricots rouges", { "400 g": 750, "1 kg": 1300 }],
    ["Bouillon en cubes", { "10 cubes": 250, "60 cubes": 1350 }],
    ["Mayonnaise", { "250 ml": 950, "500 ml": 1700 }],
    ["Café soluble", { "50 g": 1300, "200 g": 4200 }],
    ["Thé noir", { "25 sachets": 850 }],
    ["Miel de forêt", { "250 g": 1800, "500 g": 3300 }],
    ["Pâte d’arachide", { "400 g": 1200 }],
    ["Biscuits au beurre", { "150 g": 450 }],
    ["Chocolat noir", { "100 g": 1100 }],
  ],
  Boissons: [
    ["Eau minérale", { "50 cl": 250, "1,5 L": 500, "6 × 1,5 L": 2800 }],
    ["Eau gazeuse", { "33 cl": 400, "1 L": 700 }],
    ["Limonade", { "33 cl": 350, "1 L": 800 }],
    ["Jus d’ananas", { "25 cl": 500, "1 L": 1400 }],
    ["Jus de mangue", { "25 cl": 500, "1 L": 1400 }],
    ["Boisson au gingembre", { "33 cl": 500 }],
    ["Cola artisanal", { "33 cl": 450, "1,5 L": 1000 }],
    ["Sirop de grenadine", { "70 cl": 1900 }],
  ],
  Frais: [
    ["Lait concentré", { "170 g": 350, "397 g": 750, "1 kg": 1250 }],
    ["Lait en poudre", { "400 g": 2600, "900 g": 5400 }],
    ["Yaourt nature", { "125 g": 250, "4 × 125 g": 900 }],
    ["Beurre", { "200 g": 1500 }],
    ["Fromage fondu", { "8 portions": 950 }],
    ["Œufs", { "par 6": 700, "plateau de 30": 3000 }],
    ["Saucisses de volaille", { "340 g": 1600 }],
  ],
  Boulangerie: [
    ["Pain baguette", { "": 150 }],
    ["Pain de mie", { "500 g": 900 }],
    ["Pain au lait", { "par 8": 1200 }],
    ["Brioche", { "400 g": 1500 }],
    ["Croissant", { "": 350 }],
  ],
  Hygiène: [
    ["Savon de ménage", { "300 g": 350, "4 × 300 g": 1300 }],
    ["Savon de toilette", { "125 g": 450 }],
    ["Dentifrice", { "75 ml": 900, "125 ml": 1350 }],
    ["Brosse à dents", { "": 500 }],
    ["Papier hygiénique", { "4 rouleaux": 900, "12 rouleaux": 2500 }],
    ["Shampooing", { "250 ml": 1900 }],
    ["Beurre de karité", { "150 g": 1200, "500 g": 3500 }],
    ["Couches bébé", { "taille 3": 4800, "taille 4": 4900 }],
    ["Coton", { "100 g": 600 }],
  ],
  Maison: [
    ["Allumettes", { "lot de 10": 250 }],
    ["Bougies", { "lot de 6": 700 }],
    ["Piles AA", { "lot de 4": 1200 }],
    ["Ampoule LED", { "9 W": 1300, "12 W": 1600 }],
    ["Lessive en poudre", { "500 g": 800, "1 kg": 1500, "5 kg": 6900 }],
    ["Eau de Javel", { "1 L": 650 }],
    ["Liquide vaisselle", { "500 ml": 950 }],
    ["Éponges", { "lot de 3": 500 }],
    ["Insecticide", { "300 ml": 1900 }],
    ["Sacs poubelle", { "lot de 20": 1100 }],
  ],
  Papeterie: [
    ["Cahier", { "100 pages": 300, "200 pages": 550 }],
    ["Stylo bille", { bleu: 100, rouge: 100 }],
    ["Crayons de couleur", { "lot de 12": 900 }],
    ["Ruban adhésif", { "": 400 }],
  ],
};

/** Articles with variants. */
export const waresWithVariants: readonly (readonly [category: string, name: string, franc: number, sizes: string[]])[] =
  [
    ["Boissons", "Jus de bissap", 900, ["33 cl", "50 cl", "1 L"]],
    ["Maison", "T-shirt coton", 3500, ["S", "M", "L", "XL"]],
    ["Maison", "Sandales", 2500, ["38", "40", "42", "44"]],
    ["Hygiène", "Huile pour cheveux", 1800, ["Coco", "Ricin"]],
  ];

/**
 * Each service has a single price in whole francs and no sizes. The first element groups them by
 * section, and these sections don't occur among the categories of the wares, so a lookup in wares
 * by section finds nothing.
 */
export const services: readonly (readonly [section: string, name: string, franc: number])[] = [
  ["Bureautique", "Photocopie noir et blanc", 25],
  ["Bureautique", "Photocopie couleur", 150],
  ["Bureautique", "Plastification A4", 500],
  ["Livraison", "Livraison dans le quartier", 500],
  ["Livraison", "Livraison en ville", 1500],
];

/** Brand names that make the repeated articles of a large shop look realistic. */
export const makers = [
  "Bel Air",
  "Lagune",
  "Trois Épis",
  "Soleil d’Oti",
  "Baobab",
  "La Ménagère",
  "Zémidjan",
  "Fleur d’Eau",
];

/**
 * Each pair holds the business first and the person to ask for second. Both are plain strings, so
 * the compiler wouldn't notice if the two were swapped; only the order tells them apart.
 */
export const suppliers: readonly (readonly [name: string, contact: string])[] = [
  ["Grossiste du Port", "Brice Ahouansou"],
  ["Moulins de la Lagune", "Clarisse Dossou"],
  ["Fermes du Plateau", "Ibrahim Saka"],
  ["Savonnerie des Cocotiers", "Élodie Houngbo"],
  ["Boissons du Golfe", "Pascal Agbessi"],
  ["Papeterie Centrale", "Nadège Kpadonou"],
];

/**
 * These 12 first names and the 11 last names below have no common divisor. Stepping through both
 * lists together, each starting over at its end, therefore gives 12 × 11 = 132 different pairs
 * before one repeats. With a twelfth last name the same walk would repeat after only 12 pairs, so
 * keep the lengths in mind when adding to either list.
 */
export const firstNames = [
  "Afi",
  "Koffi",
  "Mariam",
  "Sèna",
  "Rodrigue",
  "Fatou",
  "Yao",
  "Chantal",
  "Moussa",
  "Inès",
  "Kossi",
  "Adjoa",
];
/**
 * Some of these also occur in the team of fillUsers, so a last name alone doesn't tell a member of
 * staff from a person named from these lists.
 */
export const lastNames = [
  "Adjovi",
  "Hounsou",
  "Dossou",
  "Akplogan",
  "Sossa",
  "Bio",
  "Tossou",
  "Zinsou",
  "Agossou",
  "Lokossou",
  "Gbaguidi",
];
