// The permissions and groups whose French label is that of the permission catalog itself.
import type { PermissionKey, PermissionModule } from "../access/permission-catalog.ts";

/**
 * The shape shared by both tables below. `Partial` lets a key be absent, so a lookup can give
 * undefined and the reader needs a label to fall back on. An entry that does exist must have both
 * languages, or it does not compile. French has no property here, so code that starts from a
 * `Language` has to handle "fr" before it reads an entry. Languages are found by name, unlike in
 * `Text`, where the position decides. `Readonly` protects the entries of the table but not the
 * `en` and `pt` inside them.
 */
type Translations<Key extends string> = Readonly<Partial<Record<Key, { en: string; pt: string }>>>;

/**
 * The keys are flat names that happen to contain dots, not paths into a tree. Read them by index:
 * `permissionTranslations["settings.updates.check"]?.pt` gives "Procurar atualizações". `nodeAt`
 * would split the same key, look for "settings" first and return undefined. Because the table is
 * annotated with its type, even a key that is present reads as possibly undefined. The order of
 * the entries has no effect on a lookup. "settings.update" and "settings.read" are broader than
 * the entries for single sections, and their labels say so; keep that difference when rewording,
 * since a label may be all that a person choosing permissions sees.
 */
export const permissionTranslations: Translations<PermissionKey> = {
  "settings.read": {
    en: "Open settings (authorised sections only)",
    pt: "Abrir definições (apenas secções autorizadas)",
  },
  "settings.update": {
    en: "Legacy global permission (replaced by detailed permissions)",
    pt: "Permissão global antiga (substituída por permissões detalhadas)",
  },
  "settings.general.read": { en: "Access General", pt: "Aceder a Geral" },
  "settings.general.identity.update": {
    en: "Change the shop’s identity and contact details",
    pt: "Alterar a identidade e os contactos da loja",
  },
  "settings.general.currency.update": { en: "Change the currency", pt: "Alterar a moeda" },
  "settings.general.language.update": { en: "Change the language", pt: "Alterar o idioma" },
  "settings.receipt.read": { en: "Access Receipt", pt: "Aceder a Recibo" },
  "settings.receipt.appearance.update": { en: "Change the receipt’s appearance", pt: "Alterar o aspeto do recibo" },
  "settings.receipt.logo.update": { en: "Change the receipt’s logo", pt: "Alterar o logótipo do recibo" },
  "settings.receipt.content.update": { en: "Choose what the receipt shows", pt: "Escolher as informações do recibo" },
  "settings.receipt.messages.update": { en: "Change the receipt’s messages", pt: "Alterar as mensagens do recibo" },
  "settings.receipt.scannable_code.update": { en: "Set up the receipt’s code", pt: "Configurar o código do recibo" },
  "settings.peripherals.read": { en: "Access Devices", pt: "Aceder a Periféricos" },
  "settings.peripherals.printer.update": { en: "Set up the receipt printer", pt: "Configurar a impressora de recibos" },
  "settings.peripherals.label_printer.update": {
    en: "Set up the label printer",
    pt: "Configurar a impressora de etiquetas",
  },
  "settings.peripherals.printer.test": { en: "Test a printer", pt: "Testar uma impressora" },
  "settings.peripherals.scanner.update": { en: "Set up the scanner", pt: "Configurar o leitor de códigos" },
  "settings.peripherals.cash_drawer.update": { en: "Set up the cash drawer", pt: "Configurar a gaveta de dinheiro" },
  "settings.peripherals.keyboard.update": {
    en: "Set up the physical keyboard’s shortcuts",
    pt: "Configurar os atalhos do teclado físico",
  },
  "settings.pos.read": { en: "Access Till / POS", pt: "Aceder a Caixa / POS" },
  "settings.pos.products.update": {
    en: "Set up how the till shows products",
    pt: "Configurar a apresentação dos produtos na caixa",
  },
  "settings.payments.read": { en: "Access Payments", pt: "Aceder a Pagamentos" },
  "settings.payments.quick_amounts.update": { en: "Change the quick amounts", pt: "Alterar os valores rápidos" },
  "settings.payments.methods.update": {
    en: "Turn on and order payment methods",
    pt: "Ativar e ordenar os métodos de pagamento",
  },
  "settings.payments.mobile_money.accounts.update": {
    en: "Change Mobile Money merchant numbers and QR codes",
    pt: "Alterar os números de comerciante e os QR Mobile Money",
  },
  "settings.payments.mobile_money.providers.update": {
    en: "Add and set up Mobile Money networks",
    pt: "Adicionar e configurar as redes Mobile Money",
  },
  "settings.payments.mobile_money.order.update": {
    en: "Change the order of Mobile Money networks",
    pt: "Alterar a ordem das redes Mobile Money",
  },
  "settings.interface.read": { en: "Access Interface", pt: "Aceder a Interface" },
  "settings.interface.sidebar.update": {
    en: "Set up the menu and full screen",
    pt: "Configurar o menu e o ecrã inteiro",
  },
  "settings.interface.session.update": { en: "Change the session delays", pt: "Alterar os tempos de sessão" },
  "settings.interface.keyboard.update": {
    en: "Turn on the touch keyboard and choose AZERTY/QWERTY",
    pt: "Ativar o teclado tátil e escolher AZERTY/QWERTY",
  },
  "settings.backup.read": { en: "Access Backup", pt: "Aceder a Cópia de segurança" },
  "settings.backup.automatic.update": {
    en: "Set up the automatic backup",
    pt: "Configurar a cópia de segurança automática",
  },
  "settings.updates.read": { en: "Access Updates", pt: "Aceder a Atualizações" },
  "settings.updates.check": { en: "Check for updates", pt: "Procurar atualizações" },
  "settings.updates.download": { en: "Download an update", pt: "Transferir uma atualização" },
  "settings.updates.install": { en: "Install an update and restart", pt: "Instalar uma atualização e reiniciar" },
  "settings.advanced.read": { en: "Access Advanced", pt: "Aceder a Avançado" },
  "cloud_api.read": { en: "Access Cloud API", pt: "Aceder a API Cloud" },
  "cloud_api.manage": { en: "Manage device Cloud capabilities", pt: "Gerir as capacidades Cloud dos dispositivos" },
  "cloud_api.connection.update": {
    en: "Change the Cloud connection and activation",
    pt: "Alterar a ligação e a ativação Cloud",
  },
  "cloud_api.modules.update": { en: "Choose the synchronised modules", pt: "Escolher os módulos sincronizados" },
  "cloud_api.sync.configure": { en: "Set up automatic synchronisation", pt: "Configurar a sincronização automática" },
  "cloud_api.sync.run": { en: "Start a synchronisation", pt: "Iniciar uma sincronização" },
  "cloud_api.connection.test": { en: "Test the Cloud connection", pt: "Testar a ligação à Cloud" },
  "cloud_api.token.rotate": { en: "Renew the device’s token", pt: "Renovar a chave do dispositivo" },
  "cloud_api.queue.retry": { en: "Retry a failed Cloud exchange", pt: "Repetir uma troca de dados Cloud com erro" },
  "cloud_api.conflicts.resolve": {
    en: "Resolve synchronisation conflicts",
    pt: "Resolver os conflitos de sincronização",
  },
  "returns.cancel": { en: "Cancel a return", pt: "Cancelar uma devolução" },
};

/**
 * The module keys use underscores where the permission keys use dots: "settings_pos" here goes
 * with "settings.pos.read" above. Each of the ten names repeats the section name in the matching
 * "Access …" label, in both languages: "Access Devices" and "Settings · Devices", "Aceder a
 * Periféricos" and "Definições · Periféricos". Nothing in the types links the two, so a section
 * that is renamed must be changed in both tables, or the group and its permission show different
 * names. "returns.cancel" has a translation above but no module for returns here, so a reader of
 * this table must also cope with undefined.
 */
export const moduleTranslations: Translations<PermissionModule> = {
  settings_general: { en: "Settings · General", pt: "Definições · Geral" },
  settings_receipt: { en: "Settings · Receipt", pt: "Definições · Recibo" },
  settings_peripherals: { en: "Settings · Devices", pt: "Definições · Periféricos" },
  settings_pos: { en: "Settings · Till / POS", pt: "Definições · Caixa / POS" },
  settings_payments: { en: "Settings · Payments", pt: "Definições · Pagamentos" },
  settings_interface: { en: "Settings · Interface", pt: "Definições · Interface" },
  settings_backup: { en: "Settings · Backup", pt: "Definições · Cópia de segurança" },
  cloud_api: { en: "Settings · Cloud API", pt: "Definições · API Cloud" },
  settings_updates: { en: "Settings · Updates", pt: "Definições · Atualizações" },
  settings_advanced: { en: "Settings · Advanced", pt: "Definições · Avançado" },
};
