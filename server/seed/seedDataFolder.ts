import { provideDocuments } from "../editing/mountEditing.ts";
import { outputLog } from "../Log.ts";
import { Services } from "../Services.ts";
import { seedAccount, type Seeded, type SeedOptions } from "./seedAccount.ts";

/** Fills an account in a data folder without starting a server. */
export async function seedDataFolder(dataDir: string, options: SeedOptions): Promise<Seeded> {
  const services = new Services(dataDir, outputLog);
  provideDocuments(services);
  try {
    const seeded = await seedAccount(services, options);
    await services.db.flushed();
    return seeded;
  } finally {
    await services.close();
  }
}
