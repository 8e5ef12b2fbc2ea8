/** Of the server itself. MySQL and MariaDB have the same. */
export const systemDatabases = ["information_schema", "mysql", "performance_schema", "sys"];
