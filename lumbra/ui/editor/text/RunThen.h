#pragma once

/// Runs `body` and then `end`, also when `body` fails. Unlike a destructor, `end` may fail too: the
/// end of an update runs event handlers.
template <typename Body, typename End>
void RunThen(Body&& body, End&& end)
{
    try {
        body();
    } catch (...) {
        end();
        throw;
    }
    end();
}
