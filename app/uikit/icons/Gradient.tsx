interface GradientProps {
  id: string;
  from: string;
  to: string;
  /** Runs from top to bottom instead of from corner to corner. */
  vertical?: boolean;
}

/** A fill of two colours. Take its id from `useId`: a gradient of a hidden drawing paints nothing in another. */
export function Gradient({ id, from, to, vertical = false }: GradientProps) {
  return (
    <linearGradient id={id} x2={vertical ? 0 : 1} y2={1}>
      <stop stopColor={from} />
      <stop offset={1} stopColor={to} />
    </linearGradient>
  );
}
