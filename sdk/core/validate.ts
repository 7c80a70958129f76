import { z } from "zod";
import { Extern, OrvSdkError } from "./OrvSdkError.ts";

// The pages' Content-Security-Policy forbids the code that zod would otherwise generate.
z.config({ jitless: true });

/**
 * Checks a value that came from outside and gives it with defaults applied and undeclared fields dropped.
 * @throws OrvSdkError InvalidParams with the extern "Validator"; it names fields and rules, never values.
 */
export function validate<Value>(className: string, rule: z.ZodType<Value>, value: unknown): Value {
  const outcome = rule.safeParse(value);
  if (outcome.success) return outcome.data;
  const constraints = outcome.error.issues.map((issue) => [...issue.path.map(String), issue.message].join(" "));
  throw OrvSdkError.invalidParams(`class: ${className}, constraints: ${constraints.join(",")}`, Extern.Validator);
}
