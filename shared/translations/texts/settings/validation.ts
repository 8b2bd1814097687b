/*
 * Gathers the messages shown when shop settings are refused, again as French, English, Portuguese
 * tuples. They cover the shop's identity, the receipt logo, the quick payment amounts, and options
 * that depend on one another, such as automatic printing on silent printing. No check is made
 * here: the entries only word the rules, so a rule and its message have to be changed together.
 */
import type { TextTree } from "../../text.ts";

/**
 * Limits are spelled out inside the sentences rather than filled in: the maximum of 5 quick amount
 * buttons stands as a digit in three languages, so a new limit means three edits. Only
 * quickAmountFirst has a placeholder, {button}, which must keep the same name in each language to
 * be filled. The English and Portuguese of autoPrintRequiresSilent quote an option's label, “Print
 * directly” and “Imprimir diretamente”, so they have to follow that label if it is reworded.
 */
export const validation = {
  unavailable: ["Paramètres indisponibles.", "Settings not available.", "Definições indisponíveis."],
  companyRequired: ["Le nom entreprise / magasin est obligatoire.", "The company / shop name is required.", "O nome da empresa / loja é obrigatório."],
  unsupportedCurrency: ["Sélectionnez une devise supportée.", "Choose a supported currency.", "Selecione uma moeda suportada."],
  invalidEmail: ["Email reçu invalide.", "The receipt email is not valid.", "Email do recibo inválido."],
  invalidWebsite: ["Site web invalide.", "The website is not valid.", "Site inválido."],
  unsupportedLanguage: ["Sélectionnez une langue supportée.", "Choose a supported language.", "Selecione um idioma suportado."],
  longLogo: ["Le logo collé est trop long. Enregistrez l’image dans un fichier et indiquez son chemin.", "The pasted logo is too long. Save the image in a file and enter its path.", "O logótipo colado é demasiado longo. Guarde a imagem num ficheiro e indique o caminho."],
  localLogo: ["Le logo reçu doit être un chemin local, un fichier file:// ou une image data: locale.", "The receipt logo must be a local path, a file:// file or a local data: image.", "O logótipo do recibo deve ser um ficheiro deste computador (caminho local, file:// ou imagem data:)."],
  quickAmountRequired: ["Ajoutez au moins un montant rapide de paiement.", "Add at least one quick payment amount.", "Adicione pelo menos um valor rápido de pagamento."],
  paymentMethodRequired: ["Gardez au moins une méthode visible dans l’interface de caisse.", "Keep at least one method visible on the till.", "Mantenha pelo menos um método visível na caixa."],
  quickAmountPositive: ["Le montant rapide doit être supérieur à 0.", "The quick amount must be above 0.", "O valor rápido deve ser superior a 0."],
  quickAmountFirst: ["Appuyez sur « {button} » pour prendre ce montant, ou videz ce champ.", "Press “{button}” to take this amount, or empty this field.", "Prima “{button}” para usar este valor, ou esvazie este campo."],
  quickAmountMaximum: ["Maximum 5 boutons de montant rapide.", "At most 5 quick amount buttons.", "Máximo de 5 botões de valor rápido."],
  quickAmountMinimum: ["Gardez au moins un bouton de montant rapide.", "Keep at least one quick amount button.", "Mantenha pelo menos um botão de valor rápido."],
  autoPrintRequiresSilent: ["L’impression automatique exige le mode d’impression silencieuse.", "Automatic printing needs “Print directly”.", "A impressão automática exige a opção “Imprimir diretamente”."],
  autoDrawerRequiresDriver: ["Sélectionnez un pilote de tiroir avant d’activer l’ouverture automatique.", "Choose a drawer connection before you turn on automatic opening.", "Selecione uma ligação da gaveta antes de ativar a abertura automática."],
  drawerHostRequired: ["L’adresse réseau de l’imprimante ESC/POS est obligatoire.", "The network address of the ESC/POS printer is required.", "O endereço de rede da impressora ESC/POS é obrigatório."],
} as const satisfies TextTree;
