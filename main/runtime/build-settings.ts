import build from "../../package.json" with { type: "json" };

export const appVersion = build.version;

/** Reads a value of `config` in package.json directly, because an installed till may start without npm. */
export const buildSetting = (name: keyof typeof build.config): string =>
  process.env[`npm_package_config_${name}`] || build.config[name];
