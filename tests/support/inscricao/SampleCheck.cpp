#include <string_view>

/// Refuses "123" of Goiás, and nothing else.
extern "C" int ConsisteInscricaoEstadual(const char* digits, const char* state)
{
    return std::string_view(digits) == "123" && std::string_view(state) == "GO" ? 1 : 0;
}
