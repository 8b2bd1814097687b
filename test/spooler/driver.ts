export interface Driver {
  dotsPerInch?: number;
  /** What the print head does not reach at each edge. */
  marginMm?: number;
  maxWidthMm?: number;
  /** A program that turns PostScript into dots, in place of the spooler's own filters. */
  postScriptFilter?: string;
}

const points = (mm: number) => ((mm * 72) / 25.4).toFixed(4);

/** The description (PPD) of a thermal printer that takes black and white dots on paper of any length. */
export function driverFile({ dotsPerInch = 203, marginMm = 0, maxWidthMm = 80, postScriptFilter }: Driver): string {
  const [width, height, margin] = [maxWidthMm, 200, marginMm].map(points);
  // Wine misreads the short form "203dpi".
  const resolution = `${dotsPerInch}x${dotsPerInch}dpi`;
  const paperChoice = (keyword: string) => `*OpenUI *${keyword}: PickOne
*OrderDependency: 10 AnySetup *${keyword}
*Default${keyword}: Roll
*${keyword} Roll: "<</PageSize[${width} ${height}]/ImagingBBox null>>setpagedevice"
*CloseUI: *${keyword}`;
  return `*PPD-Adobe: "4.3"
*FormatVersion: "4.3"
*FileVersion: "1.0"
*LanguageVersion: English
*LanguageEncoding: ISOLatin1
*PCFileName: "ROLL.PPD"
*Product: "(Roll)"
*Manufacturer: "Test"
*ModelName: "Test Roll"
*ShortNickName: "Test Roll"
*NickName: "Test Roll"
*PSVersion: "(3010.000) 0"
*ColorDevice: False
*cupsFilter: "${postScriptFilter ? `application/postscript 0 ${postScriptFilter}` : "application/vnd.cups-raster 0 -"}"
${paperChoice("PageSize")}
${paperChoice("PageRegion")}
*DefaultImageableArea: Roll
*ImageableArea Roll: "${margin} ${margin} ${points(maxWidthMm - marginMm)} ${points(200 - marginMm)}"
*DefaultPaperDimension: Roll
*PaperDimension Roll: "${width} ${height}"
*MaxMediaWidth: "${width}"
*MaxMediaHeight: "${points(3000)}"
*HWMargins: ${margin} ${margin} ${margin} ${margin}
*CustomPageSize True: "pop pop pop <</PageSize[5 -2 roll]/ImagingBBox null>>setpagedevice"
*ParamCustomPageSize Width: 1 points ${points(25)} ${width}
*ParamCustomPageSize Height: 2 points ${points(10)} ${points(3000)}
*ParamCustomPageSize WidthOffset: 3 points 0 0
*ParamCustomPageSize HeightOffset: 4 points 0 0
*ParamCustomPageSize Orientation: 5 int 0 0
*OpenUI *Resolution: PickOne
*OrderDependency: 10 AnySetup *Resolution
*DefaultResolution: ${resolution}
*Resolution ${resolution}: "<</HWResolution[${dotsPerInch} ${dotsPerInch}]/cupsBitsPerColor 1/cupsColorSpace 3>>setpagedevice"
*CloseUI: *Resolution
`;
}
