#include <contrib/ogre/material/MatrixMath.h>

#include <cmath>
#include <utility>

namespace Vorl
{

PreciseMatrix::PreciseMatrix( const Math::Matrix4& matrix )
{
    for ( int row = 0; row < 4; ++row )
        for ( int column = 0; column < 4; ++column )
            rows[row][column] = matrix.rows[row][column];
}

Math::Matrix4 PreciseMatrix::Narrowed() const
{
    Math::Matrix4 matrix;
    for ( int row = 0; row < 4; ++row )
        for ( int column = 0; column < 4; ++column )
            matrix.rows[row][column] = float( rows[row][column] );
    return matrix;
}

PreciseMatrix PreciseMatrix::operator*( const PreciseMatrix& right ) const
{
    PreciseMatrix product;
    for ( int row = 0; row < 4; ++row )
        for ( int inner = 0; inner < 4; ++inner )
            for ( int column = 0; column < 4; ++column )
                product.rows[row][column] += rows[row][inner] * right.rows[inner][column];
    return product;
}

// Gauss-Jordan elimination with full pivoting, in place.
PreciseMatrix PreciseMatrix::Inverse() const
{
    PreciseMatrix inverse = *this;
    auto& a = inverse.rows;
    bool isUsed[4] = {};
    std::pair<int, int> pivots[4];
    for ( auto& [pivotRow, pivot] : pivots )
    {
        double largest = 0;
        for ( int row = 0; row < 4; ++row )
            for ( int column = 0; column < 4; ++column )
                if ( !isUsed[row] && !isUsed[column] && std::abs( a[row][column] ) >= largest )
                {
                    largest = std::abs( a[row][column] );
                    pivotRow = row;
                    pivot = column;
                }
        if ( largest == 0 )
            return PreciseMatrix( cIdentityMatrix );
        isUsed[pivot] = true;
        std::swap( a[pivotRow], a[pivot] );

        const double divisor = std::exchange( a[pivot][pivot], 1.0 );
        for ( double& value : a[pivot] )
            value /= divisor;
        for ( int row = 0; row < 4; ++row )
            if ( row != pivot )
            {
                const double factor = std::exchange( a[row][pivot], 0.0 );
                for ( int column = 0; column < 4; ++column )
                    a[row][column] -= a[pivot][column] * factor;
            }
    }
    for ( int step = 3; step >= 0; --step )
        for ( auto& row : a )
            std::swap( row[pivots[step].first], row[pivots[step].second] );
    return inverse;
}

} // namespace Vorl
