import { z } from "zod";
import { validate } from "./validate.ts";

export type Plain = Record<string, unknown>;

/** A record with declared fields. */
export interface BaseEntity {
  /** The declared fields that have a value, under their wire names. */
  toPlain(): Plain;
}

type Subclass<Instance> = abstract new () => Instance;

/** What `entity` makes. Instances come from the static members only, so subclasses have no field initialisers. */
export interface EntityClass<Fields> {
  new (): Fields & BaseEntity;
  /** Validates, applies the defaults and drops undeclared fields. Reads a field under its wire name or its own. */
  fromPlain<Instance>(this: Subclass<Instance>, plain: unknown): Instance;
  fromPlainList<Instance>(this: Subclass<Instance>, list: unknown): Instance[];
  /** A shallow copy of something that is trusted: nothing is checked or dropped. */
  fromRow<Instance>(this: Subclass<Instance>, row: Fields): Instance;
}

const anyList = z.array(z.unknown());

/**
 * Makes the base class of an entity from the rules of its fields.
 * @param className Names the entity in validation errors; a minified build has no class names.
 * @param wireNames The fields that servers call otherwise.
 */
export function entity<Shape extends z.ZodRawShape>(
  className: string,
  shape: Shape,
  wireNames: Partial<Record<keyof Shape & string, string>> = {},
): EntityClass<z.output<z.ZodObject<Shape>>> {
  const rule = z.object(shape);
  const renamed = Object.entries(wireNames) as [name: string, wireName: string][];

  function underOwnNames(plain: unknown): unknown {
    if (renamed.length === 0 || typeof plain !== "object" || plain === null) return plain;
    const fields: Plain = { ...plain };
    for (const [name, wireName] of renamed) if (wireName in fields) fields[name] = fields[wireName];
    return fields;
  }

  class Entity implements BaseEntity {
    static fromRow(row: object): Entity {
      return Object.assign(Object.create(this.prototype) as Entity, row);
    }

    static fromPlain(plain: unknown): Entity {
      return this.fromRow(validate(className, rule, underOwnNames(plain)));
    }

    static fromPlainList(list: unknown): Entity[] {
      return validate(className, anyList, list).map((plain) => this.fromPlain(plain));
    }

    toPlain(): Plain {
      const plain: Plain = {};
      for (const name of Object.keys(shape)) {
        const value: unknown = Reflect.get(this, name);
        if (value !== undefined) plain[wireNames[name] ?? name] = value;
      }
      return plain;
    }
  }

  return Entity as unknown as EntityClass<z.output<z.ZodObject<Shape>>>;
}
