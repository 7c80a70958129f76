declare module "ot-fuzzer" {
  /** Throws when the type breaks a law of operational transformation. Its choices come from a fixed seed. */
  function fuzz<Doc, Op>(type: object, randomOp: (doc: Doc) => [Op, Doc], iterations: number): void;
  namespace fuzz {
    function randomInt(bound: number): number;
    function randomWord(): string;
  }
  export = fuzz;
}
