/** Copies the data of the former brand into a data folder, as the program's start does. */
import { migrateUserData } from '../../main/shell/userDataMigration'

const [, , userDataPath = ''] = process.argv
await migrateUserData({ userDataPath, appName: 'VelmoLink' })
