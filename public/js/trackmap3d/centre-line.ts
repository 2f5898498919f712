// The middle of a circuit's road. Every list has an entry for each sample; sample `i` lies at `i * step` metres.

export interface CentreLine {
  n: number;
  step: number;
  cx: Float64Array;
  cz: Float64Array;
  /** Direction of travel. */
  tx: Float64Array;
  tz: Float64Array;
  /** To the left. */
  nx: Float64Array;
  nz: Float64Array;
}
