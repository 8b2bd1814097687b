// The accounts of the training profile: its sign-in page offers them to everybody. The shop itself has none of them.
export const trainingPassword = "Velourine5830!";

export const trainingAccounts = {
  cashier: { username: "caissier", pin: "4826" },
  supervisor: { username: "superviseur", pin: "5862" },
  trainer: { username: "formateur", pin: "9374" },
} as const;
