/*
 * Wraps an operation family so that calls to a service's changing endpoints leave an entry in the
 * audit log. The wrapped call runs first and its answer goes back unaltered; the entry is built
 * from that answer and from the project that the request names.
 */
import type { SchemaApiRequest } from "#common/operations/connector-operations.ts";
import type { AuditEvent } from "#common/operations/recovery-operations.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import type { OperationFamily } from "../operations/operation-family.ts";

/** The family, noting each call that changes something at a service. What it sent stays out: that may hold anybody's data. */
export function noteServiceCalls(family: OperationFamily, projects: ProjectRegistry, note: (event: AuditEvent) => void): OperationFamily {
  return (window) => {
    const operations = family(window);
    const { vaultExecuteSchemaApi: call } = operations;
    // A window whose family doesn't offer the call gets its operations back untouched.
    if (!call) return operations;
    return {
      ...operations,
      async vaultExecuteSchemaApi(request) {
        const answer = await call(request);
        if (changes(request)) {
          // Looked up anew for each call. If no project has this id, the company is resolved from
          // an empty name.
          const project = projects.hub().projects.find(({ id }) => id === request.workspaceId);
          const { companyEntityId } = resolveCompanyWorkspaceIdentity({ companyName: String(project?.["companyName"] ?? ""), projectName: project?.name, projectPath: project?.path });
          const outcome = answer.ok ? { outcome: "done" } : { outcome: "failed", summary: answer.summary };
          note({ companyEntityId, category: "api_call", action: request.endpointId, target: request.schema.name, actor: "agent", ...outcome });
        }
        return answer;
      },
    };
  };
}

function changes({ schema, endpointId }: SchemaApiRequest): boolean {
  // An endpoint that the schema doesn't list counts as changing nothing, so it isn't noted.
  return schema.endpointsJson.some(({ id, mutating }) => id === endpointId && mutating);
}
