import build from "../../package.json" with { type: "json" };

/** One of `config` in package.json. npm hands them over, but an installed till may start without npm. */
export const buildSetting = (name: keyof typeof build.config): string =>
  process.env[`npm_package_config_${name}`] || build.config[name];
