// The confirmation that the service requires for a restore. The page asks for a translated word and sends this one.
export const restoreConfirmation = "RESTAURER";
export const dataLossConfirmation = "JE COMPRENDS QUE DES DONNÉES RÉCENTES PEUVENT ÊTRE PERDUES";
