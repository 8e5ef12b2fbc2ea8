/** The product's mark: a ring in the colour of the text with a green lamp. */
export function Mark({ className }: { className?: string | undefined }) {
  return (
    <svg className={className} width="20" height="20" viewBox="0 0 20 20" fill="none" aria-hidden>
      <path d="M10.6 3.9A7 7 0 1 0 16.1 9.4" stroke="currentColor" strokeWidth="2.5" strokeLinecap="round" />
      <circle cx="15.9" cy="4.1" r="2.9" fill="var(--color-running-mark)" />
    </svg>
  );
}
