// Every bar and arc has its name and amount in text beside it: the drawing only repeats them.
import type { ReactNode } from "react";
import { classNames } from "../class-names.ts";
import { cssVariables } from "../css-variables.ts";
import { Below } from "../lists/cells.tsx";
import { barScale, ringArcs, type Series, seriesAt } from "./chart-scales.ts";

interface BarProps {
  /** The share of the track that is filled, from 0 to 100. */
  percent: number;
  series?: Series;
  /** For a level, such as a stock against its threshold. */
  tone?: "success" | "warning" | "danger";
}

export function Bar({ percent, series, tone }: BarProps) {
  const style = cssVariables({ length: `${Math.min(100, Math.max(0, percent))}%` });
  return <span className={classNames("bar", series && `series-${series}`, tone)} style={style} />;
}

interface ChartRow {
  key: string;
  label: ReactNode;
  /** One quiet line that belongs to the label. */
  detail?: ReactNode;
  /** What is drawn; a negative value by its size. */
  value: number;
  /** The value as it is read. */
  amount: ReactNode;
  /** One quiet line under the amount, such as its share. */
  share?: ReactNode;
}

export interface BarRow extends ChartRow {
  series?: Series;
  /** What the rows above it come to. */
  sum?: boolean;
}

/** Compares amounts: all bars start on one line and share one scale. */
export function Bars({ rows }: { rows: readonly BarRow[] }) {
  const percentOf = barScale(rows.map(({ value }) => value));
  return (
    <ul className="bars">
      {rows.map((row) => (
        <li key={row.key} className={row.sum ? "sum" : undefined}>
          <Pair below={row.detail}>{row.label}</Pair>
          <Bar percent={percentOf(row.value)} series={row.series} />
          <Pair below={row.share}>{row.amount}</Pair>
        </li>
      ))}
    </ul>
  );
}

interface RankingRow extends Omit<ChartRow, "share"> {
  /** One or two characters in the circle before the name. */
  initials: string;
  /** Stands quietly after the name. */
  code?: ReactNode;
}

/** The best first, with a thin bar under each name. */
export function Ranking({ rows }: { rows: readonly RankingRow[] }) {
  const percentOf = barScale(rows.map(({ value }) => value));
  return (
    <ul className="ranking">
      {rows.map((row) => (
        <li key={row.key}>
          <span className="initials">{row.initials}</span>
          <span className="cut">
            <b>{row.label}</b> <span className="soft">{row.code}</span>
          </span>
          <b>{row.amount}</b>
          <Bar percent={percentOf(row.value)} />
          <Below>{row.detail}</Below>
        </li>
      ))}
    </ul>
  );
}

interface RingChartProps {
  rows: readonly ChartRow[];
  /** Stands in the ring, over its label. */
  total: ReactNode;
  totalLabel: ReactNode;
  /** The legend stands under the ring, as in a tall card. */
  upright?: boolean;
}

/** The shares of one whole. With nothing to draw, a page shows its empty state instead. */
export function RingChart({ rows, total, totalLabel, upright }: RingChartProps) {
  return (
    <div className={classNames("ring-chart", upright && "upright")}>
      <div className="ring" style={cssVariables({ arcs: ringArcs(rows.map(({ value }) => value)) })}>
        <b>{total}</b>
        <span>{totalLabel}</span>
      </div>
      <ul className="legend">
        {rows.map((row, index) => (
          <li key={row.key}>
            <span className={`swatch series-${seriesAt(index)}`} />
            <Pair below={row.detail}>{row.label}</Pair>
            <Pair below={row.share}>{row.amount}</Pair>
          </li>
        ))}
      </ul>
    </div>
  );
}

function Pair({ below, children }: { below: ReactNode; children: ReactNode }) {
  return (
    <span>
      {children}
      <Below>{below}</Below>
    </span>
  );
}
