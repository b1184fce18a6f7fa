/** The versions of the privacy policy and the terms, each the date on which it was published. */
export class PolicyVersions {
  constructor(
    readonly privacy: string,
    readonly terms: string,
  ) {}

  get valid(): boolean {
    return isPolicyVersion(this.privacy) && isPolicyVersion(this.terms);
  }

  equals(other: PolicyVersions): boolean {
    return this.privacy === other.privacy && this.terms === other.terms;
  }

  /** Whoever accepted these has accepted the others too. */
  covers(other: PolicyVersions): boolean {
    return this.valid && other.valid && this.privacy >= other.privacy && this.terms >= other.terms;
  }

  /** The newer of each side; an invalid side counts as older than any other. */
  newest(other: PolicyVersions): PolicyVersions {
    return new PolicyVersions(newer(this.privacy, other.privacy), newer(this.terms, other.terms));
  }
}

/** The versions that this build was written against. */
export const builtInPolicyVersions = new PolicyVersions('2026-11-19', '2026-11-09');

/** A real date written as YYYY-MM-DD, so that later ones are greater as texts too. */
function isPolicyVersion(text: string): boolean {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(text)) return false;
  const date = new Date(`${text}T00:00:00Z`);
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(text);
}

function newer(a: string, b: string): string {
  if (!isPolicyVersion(a)) return b;
  return isPolicyVersion(b) && b > a ? b : a;
}
